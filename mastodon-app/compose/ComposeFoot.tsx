import { useMemo } from "preact/hooks";
import { getCurrentInstanceConfiguration } from "../core/api/instance.ts";
import { msg, t } from "../core/i18n/t.ts";
import { pulse } from "../core/kit/haptics.ts";
import { Loader } from "../core/kit/Loader.tsx";
import { AddTools, type AddToolsProps } from "./AddTools.tsx";
import { AudienceSelects } from "./form/AudienceSelects.tsx";
import { CharCounter } from "./form/CharCounter.tsx";
import { type ComposeForm, useForm } from "./form/ComposeForm.ts";
import { LanguageSelect } from "./form/LanguageSelect.tsx";

/** To post, the verb: other languages have another word for it than for a post. */
const POST_IT = msg("Post", "GMe2XV");

function getSubmitLabel({ request: { replyToStatus, editStatus }, state }: ComposeForm): string {
  if (state.scheduledAt) return t("Schedule");
  if (replyToStatus) return t("Reply");
  return editStatus ? t("Update") : t(POST_IT);
}

interface ComposeFootProps extends AddToolsProps {
  /** The languages that the text may be in */
  detected: string[];
}

/** What can be added to the post, who gets it, and the button that sends it. */
export function ComposeFoot({ form, detected, ...tools }: ComposeFootProps) {
  const { loadState, language, sourceText } = useForm(form);
  const { maxCharacters } = getCurrentInstanceConfiguration().statuses;
  const isLoading = loadState === "loading";
  // The one of an edited post comes with its text.
  const initialLanguage = useMemo(() => form.state.language, [sourceText]);
  return (
    <footer class="composer-foot">
      <AddTools form={form} {...tools} />
      <span class="composer-choices">
        {isLoading ? <Loader abrupt /> : <CharCounter maxCharacters={maxCharacters} />}
        <AudienceSelects form={form} />
        <LanguageSelect
          form={form}
          language={language}
          initial={initialLanguage}
          detected={detected}
          disabled={isLoading}
        />
        <button
          type="submit"
          form="compose-form"
          class="btn primary"
          disabled={isLoading || !form.isFilled}
          onClick={() => pulse("medium")}
        >
          {getSubmitLabel(form)}
        </button>
      </span>
    </footer>
  );
}
