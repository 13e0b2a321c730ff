import { useState } from "preact/hooks";
import { statusPeek } from "../../core/content/statusPeek.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { RelativeTime } from "../../core/kit/dates/RelativeTime.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Avatar } from "../../core/kit/people/Avatar.tsx";
import { NameText } from "../../core/kit/people/NameText.tsx";
import { useLongPress } from "../../core/kit/useLongPress.ts";
import { VISIBILITY_ICONS, VISIBILITY_LABELS } from "../../core/kit/visibility.ts";
import { type StoredStatus, states } from "../../core/state/states.ts";
import { statusKey } from "../../core/state/statuses.ts";
import { useEntry } from "../../core/state/useEntry.ts";
import { FilteredStatusPeek } from "./lateParts.tsx";

export interface FilteredStatusProps {
  status: StoredStatus;
  /** The filters' names in one line */
  titles: string;
  instance?: string;
  showFollowedTags?: boolean;
  quoted?: boolean;
}

/** Stands in for a post that one of the user's filters warns of, until they ask to see it. */
export function FilteredStatus({ status, titles, instance, showFollowedTags, quoted }: FilteredStatusProps) {
  const { account, reblog, visibility, createdAt } = status;
  const [isOpen, setIsOpen] = useState(false);
  const key = statusKey(status.id, instance);
  const tags = useEntry(states.statusFollowedTags, key);
  const press = useLongPress(() => setIsOpen(true));
  const shown = reblog ?? status;
  const hasTags = showFollowedTags && Boolean(tags?.length);
  const kind = reblog
    ? account.group
      ? "status-group"
      : "status-reblog"
    : hasTags
      ? "status-followed-tags"
      : "";

  const visibilityMark = (
    <Icon icon={VISIBILITY_ICONS[visibility]} size="s" title={t(VISIBILITY_LABELS[visibility])} />
  );
  const open = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    setIsOpen(true);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the badge inside is the button
    <div class={`${quoted ? "" : kind} visibility-${visibility}`} onContextMenu={open} {...press}>
      <div
        class={`status filtered${quoted ? " status-card" : ""}`}
        data-state-post-id={`${key} ${reblog ? statusKey(reblog.id, instance) : ""}`}
        tabIndex={-1}
      >
        <button type="button" class="status-filtered-badge clickable" title={titles} onClick={open}>
          <b>{t("Filtered")}</b> {titles}
        </button>
        <Avatar url={account.avatarStatic || account.avatar} squircle={account.bot} />
        <span class="status-filtered-info">
          <span class="clip">
            {reblog ? (
              <RichText
                text="<0/> <1/> boosted"
                components={[<NameText account={account} instance={instance} />, visibilityMark]}
              />
            ) : (
              <>
                <NameText account={account} instance={instance} /> {visibilityMark}{" "}
                {hasTags ? (
                  tags?.slice(0, 3).map((tag) => <span key={tag}>#{tag} </span>)
                ) : (
                  <RelativeTime datetime={createdAt} format="micro" />
                )}
              </>
            )}
          </span>
          <span class="clip insignificant">
            {reblog && (
              <Avatar
                url={reblog.account.avatarStatic || reblog.account.avatar}
                squircle={reblog.account.bot}
              />
            )}{" "}
            {statusPeek(shown)}
          </span>
        </span>
      </div>
      {isOpen && (
        <FilteredStatusPeek
          status={status}
          titles={titles}
          instance={instance}
          onClose={() => setIsOpen(false)}
        />
      )}
    </div>
  );
}
