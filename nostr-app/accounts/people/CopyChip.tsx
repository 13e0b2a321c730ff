import { Check, Copy } from "lucide-react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import { useCopied } from "../forms/useCopied.ts";
import "./CopyChip.css";

interface CopyChipProps {
  /** What the clipboard gets. */
  text: string;
  /** What there is room for. */
  shownText: string;
  className?: string;
}

/** A long code in short. A press copies it whole. */
export function CopyChip({ text, shownText, className }: CopyChipProps) {
  const t = useMessages();
  const { isCopied, copy } = useCopied();
  return (
    <button
      type="button"
      className={joinClasses("copy-chip", className)}
      title={t("Copy to Clipboard")}
      onClick={(event) => {
        event.stopPropagation();
        if (text) copy(text);
      }}
    >
      <span dir="ltr">{shownText}</span>
      {isCopied ? <Check aria-label={t("Copied to Clipboard")} role="img" /> : <Copy aria-hidden />}
    </button>
  );
}
