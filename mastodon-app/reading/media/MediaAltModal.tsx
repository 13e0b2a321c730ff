/*
 * Shows a whole description in a sheet, with a menu to translate it or have it spoken. Short
 * foreign texts are translated at once if the settings allow it and the text isn't private; others
 * wait for the menu or for the offer below the text.
 */
import { MenuItem } from "@szhsin/react-menu";
import { useState } from "preact/hooks";
import { useSnapshot } from "valtio";
import { hasTranslator } from "../../core/content/translation/parlonTranslate.ts";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { MoreMenu } from "../../core/kit/menus/MoreMenu.tsx";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { TranslationBlock } from "../../core/kit/translation/TranslationBlock.tsx";
import { canSpeak, speak } from "../../core/kit/view/speak.ts";
import { states } from "../../core/state/states.ts";
import { isForeignLanguage } from "../post/language.ts";

/** The longest text that is translated without being asked */
const SHORT = 140;

/**
 * The fields other than onClose are what showDescription puts into states.showMediaAlt.
 */
export interface MediaAltModalProps {
  alt: string;
  lang?: string | null;
  /** It belongs to a private mention, which no stranger's service gets unasked. */
  isPrivate?: boolean;
  onClose: () => void;
}

/** The whole description of a picture, film or sound; of another one, give it another key. */
export function MediaAltModal({ alt, lang, isPrivate, onClose }: MediaAltModalProps) {
  // A snapshot, so the dialog is drawn again when these settings change.
  const { contentTranslation, contentTranslationHideLanguages } = useSnapshot(states.settings);
  const isOffered = isForeignLanguage(lang, contentTranslationHideLanguages);
  // Worked out at the first drawing only, which is why another description needs another key. A
  // foreign text of 140 characters starts translated, one of 141 doesn't; a private one waits at
  // any length. Later only the menu sets it, and never back to false.
  const [isForced, setForced] = useState(
    isOffered && contentTranslation && !isPrivate && alt.length > 0 && alt.length <= SHORT,
  );
  return (
    <Sheet
      title={t("Media description")}
      onClose={onClose}
      actions={
        <MoreMenu>
          {hasTranslator() && (
            <MenuItem disabled={isForced} onClick={() => setForced(true)}>
              <Icon icon="translate" /> <span>{t("Translate")}</span>
            </MenuItem>
          )}
          {canSpeak && (
            <MenuItem onClick={() => speak(alt, lang)}>
              <Icon icon="speak" /> <span>{t("Speak")}</span>
            </MenuItem>
          )}
        </MoreMenu>
      }
    >
      <div lang={lang ?? undefined} dir="auto">
        <p class="media-alt-whole">{alt}</p>
      </div>
      {(isOffered || isForced) && (
        <TranslationBlock forceTranslate={isForced} sourceLanguage={lang} text={alt} />
      )}
    </Sheet>
  );
}
