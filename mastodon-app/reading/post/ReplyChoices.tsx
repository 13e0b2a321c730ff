import { MenuItem } from "@szhsin/react-menu";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import type { PostActions } from "./postActions.ts";
import type { PostFacts } from "./postFacts.ts";

export function ReplyChoices({ facts, actions }: { facts: PostFacts; actions: PostActions }) {
  const { participants, authorName } = facts;
  const reply = (mode: "all" | "author-first" | "author-only") => (event: { syntheticEvent?: unknown }) =>
    actions.reply(event.syntheticEvent as { shiftKey?: boolean } | undefined, mode);
  return (
    <>
      <MenuItem onClick={reply("all")}>
        <span>
          {t("Reply all")}
          <small class="more-insignificant">
            {t("{mentionsCount, plural, other {# mentions}}", { mentionsCount: participants })}
          </small>
        </span>
      </MenuItem>
      <MenuItem onClick={reply("author-first")}>
        <span>
          {t("Reply all")}
          <small class="more-insignificant">
            <RichText
              text="{0, plural, other {<0>@{1}</0> first, # others below}}"
              values={[participants - 1, authorName]}
              components={[<span class="bidi-isolate" />]}
            />
          </small>
        </span>
      </MenuItem>
      <MenuItem onClick={reply("author-only")}>
        <span>
          {t("Reply")}
          <small class="more-insignificant">
            <RichText
              text="Only <0>@{0}</0>"
              values={[authorName]}
              components={[<span class="bidi-isolate" />]}
            />
          </small>
        </span>
      </MenuItem>
    </>
  );
}
