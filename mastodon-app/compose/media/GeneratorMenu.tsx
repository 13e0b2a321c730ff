/*
 * Shows a menu that starts the description of a picture and leaves the work to onGenerate. The
 * first item calls it without a language, which stands for English; the second passes the language
 * of the post and appears just when that is another one. While disabled is set, the menu still
 * opens but its items can't be chosen.
 */
import { MenuItem } from "@szhsin/react-menu";
import { languageName } from "../../core/i18n/languageName.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { ViewportMenu } from "../../core/kit/menus/ViewportMenu.tsx";

export interface GeneratorMenuProps {
  lang: string;
  disabled: boolean;
  onGenerate: (language?: string) => void;
}

/** Offers to have a picture described, in English or in the language of the post. */
export function GeneratorMenu({ lang, disabled, onGenerate }: GeneratorMenuProps) {
  // The comparison is exact: "de" and also "en-GB" bring up the second item, while "en" or an
  // empty language leaves the English one alone.
  const isForeign = Boolean(lang) && lang !== "en";
  return (
    <ViewportMenu
      direction="top"
      menuButton={
        <button type="button" class="icon-btn">
          <Icon icon="more" size="l" alt={t("More")} />
        </button>
      }
    >
      <MenuItem disabled={disabled} onClick={() => onGenerate()}>
        <Icon icon="sparkles2" size="l" />
        <span>
          {t("Generate description…")}
          {isForeign && (
            <>
              <br />
              <small>{t("(English)")}</small>
            </>
          )}
        </span>
      </MenuItem>
      {isForeign && (
        <MenuItem disabled={disabled} onClick={() => onGenerate(lang)}>
          <Icon icon="sparkles2" size="l" />
          <span>
            {t("Generate description…")}
            <br />
            <small>
              <RichText
                text="({0}) <0>— experimental</0>"
                values={[languageName(lang)]}
                components={[<span key="0" class="more-insignificant" />]}
              />
            </small>
          </span>
        </MenuItem>
      )}
    </ViewportMenu>
  );
}
