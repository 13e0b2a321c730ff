import { t } from "../../core/i18n/t.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";

export interface MediaAltModalProps {
  alt: string;
  lang?: string | null;
  onClose: () => void;
}

/** The whole description of a picture, film or sound */
export function MediaAltModal({ alt, lang, onClose }: MediaAltModalProps) {
  return (
    <Sheet title={t("Media description")} onClose={onClose}>
      <p lang={lang ?? undefined} dir="auto" style={{ whiteSpace: "pre-wrap" }}>
        {alt}
      </p>
    </Sheet>
  );
}
