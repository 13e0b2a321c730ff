import { useContext, useState } from "preact/hooks";
import { FilterContext, isFiltered } from "../../core/content/filters.ts";
import { statusPeek } from "../../core/content/statusPeek.ts";
import { t } from "../../core/i18n/t.ts";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { LazyRender } from "../../core/kit/view/LazyRender.tsx";
import { states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useBarredState } from "../../core/state/useBarredState.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";

/** What a reply answers, in one line above it. */
export function CompactReply({ sKey }: { sKey: string }) {
  const reply = useEntry(states.statusReply, sKey);
  const key = statusKey(reply?.id, reply?.instance);
  const parent = useEntry(states.statuses, key);
  const place = useContext(FilterContext);
  // What comes with its post has the room that the reader left it in; only what comes later would push.
  const [isEarly] = useState(Boolean(parent));
  const isBarred = Boolean(useBarredState(parent?.account));
  if (!parent || isBarred || parent.sensitive || parent.spoilerText || !parent.content) return null;
  const { account, language, visibility } = parent;
  const decision = account.id !== getCurrentAccountID() && isFiltered(parent.filtered, place);
  if (decision && decision.action === "hide") return null;
  const titles = decision && decision.action === "warn" ? decision.titlesStr : undefined;
  const summary = statusPeek(parent);
  return (
    <LazyRender
      renderIfHasChildren={isEarly}
      id={key}
      data-state-post-id={key}
      class={`status compact-reply${visibility === "direct" ? " visibility-direct" : ""}`}
      tabIndex={-1}
    >
      <Avatar url={account.avatarStatic || account.avatar} squircle={account.bot} />
      {titles === undefined ? (
        <span class="clip" title={summary} lang={language ?? undefined} dir="auto">
          {summary}
        </span>
      ) : (
        <span class="status-filtered-badge" title={titles}>
          {t("Filtered")} {titles}
        </span>
      )}
    </LazyRender>
  );
}
