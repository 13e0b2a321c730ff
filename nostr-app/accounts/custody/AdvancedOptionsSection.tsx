import { ChevronRight, SlidersHorizontal } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import "./AdvancedOptionsSection.css";

/** Options that most people leave as they are, out of sight at first. */
export function AdvancedOptionsSection({
  children,
  defaultOpen = false,
}: {
  children: ReactNode;
  defaultOpen?: boolean;
}) {
  const t = useMessages();
  const id = useId();
  const [isOpen, setIsOpen] = useState(defaultOpen);
  return (
    <section className="advanced-options">
      <button type="button" aria-expanded={isOpen} aria-controls={id} onClick={() => setIsOpen(!isOpen)}>
        <SlidersHorizontal aria-hidden />
        {t("Advanced options")}
        <ChevronRight className="advanced-options-chevron" aria-hidden />
      </button>
      {isOpen && <div id={id}>{children}</div>}
    </section>
  );
}
