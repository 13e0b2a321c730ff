import { Image } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./ShowMediaButton.css";

interface ShowMediaButtonProps {
  count: number;
  className?: string;
  onClick: () => void;
}

/** Stands for media that are not loaded before somebody asks for them. */
export function ShowMediaButton({ count, className, onClick }: ShowMediaButtonProps) {
  const t = useMessages();
  return (
    <button
      type="button"
      className={joinClasses("show-media", className)}
      onClick={(event) => {
        event.stopPropagation();
        onClick();
      }}
    >
      <Image aria-hidden />
      {t("Show {{count}} media", { count })}
    </button>
  );
}
