import { useUserPreferences } from "../../providers/contexts/UserPreferencesContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { Logo } from "../../ui/drawings/Logo.tsx";
import { LogoWordmark } from "../../ui/drawings/LogoWordmark.tsx";
import { usePrimaryPage } from "../../ui/navigation/PrimaryPageContext.ts";
import { SIDEBAR_ITEMS } from "./navigationItems.ts";
import "./Sidebar.css";

export function Sidebar() {
  const t = useMessages();
  const { sidebarCollapse } = useUserPreferences();
  const { current, display, navigate } = usePrimaryPage();
  return (
    <nav className="sidebar" data-collapsed={sidebarCollapse || undefined}>
      <div className="sidebar-brand">
        <Logo className="sidebar-logo" />
        {!sidebarCollapse && <LogoWordmark className="sidebar-wordmark" />}
      </div>
      {SIDEBAR_ITEMS.map(({ name, title, Icon }) => (
        <button
          key={name}
          type="button"
          className="sidebar-item"
          aria-current={display && name === current ? "page" : undefined}
          onClick={() => navigate(name)}
        >
          <Icon aria-hidden />
          <span className="sidebar-text">{t(title)}</span>
        </button>
      ))}
    </nav>
  );
}
