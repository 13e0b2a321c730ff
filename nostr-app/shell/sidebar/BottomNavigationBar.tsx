import { useMessages } from "../../providers/hooks/useMessages.ts";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { BOTTOM_BAR_ITEMS } from "./navigationItems.ts";
import "./BottomNavigationBar.css";

export function BottomNavigationBar() {
  const t = useMessages();
  const { current, display, navigate } = usePrimaryPage();
  return (
    <nav className="bottom-bar">
      {BOTTOM_BAR_ITEMS.map(({ name, title, Icon }) => (
        <button
          key={name}
          type="button"
          aria-label={t(title)}
          aria-current={display && name === current ? "page" : undefined}
          onClick={() => navigate(name)}
        >
          <Icon aria-hidden />
        </button>
      ))}
    </nav>
  );
}
