/*
 * Joins an account's bio and profile fields into one plain text, shows it in a sheet and hands the
 * same text to the translation block.
 */
import type { mastodon } from "masto";
import { htmlToText } from "../../core/content/htmlToText.ts";
import { t } from "../../core/i18n/t.ts";
import { Sheet } from "../../core/kit/sheets/Sheet.tsx";
import { TranslationBlock } from "../../core/kit/translation/TranslationBlock.tsx";

interface TranslatedBioProps {
  note: string;
  fields?: readonly Pick<mastodon.v1.AccountField, "name" | "value">[];
  onClose: () => void;
}

/** What an account says about itself, in the reader's language. */
export function TranslatedBio({ note, fields = [], onClose }: TranslatedBioProps) {
  // Only the value is converted from HTML; the name is used as it is, on a line of its own above.
  const lines = fields.map(({ name, value }) => `${name}\n${htmlToText(value)}`);
  // Blank lines separate the bio and the fields; without fields, the text is the bio alone.
  const text = [htmlToText(note), ...lines].join("\n\n");
  return (
    <Sheet title={t("Translated Bio")} onClose={onClose}>
      <p class="translated-bio" dir="auto">
        {text}
      </p>
      <TranslationBlock forceTranslate text={text} />
    </Sheet>
  );
}
