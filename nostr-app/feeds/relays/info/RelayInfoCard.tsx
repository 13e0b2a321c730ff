import { type ComponentProps, useMemo } from "react";
import { SimpleUserAvatar } from "../../../accounts/people/SimpleUserAvatar.tsx";
import { ContentPreview } from "../../../notes/contentPreview/ContentPreview.tsx";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { IS_COMMUNITY_MODE } from "../../../services/constants/urls.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { RelayIcon } from "../../../ui/images/RelayIcon.tsx";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { Skeleton } from "../../../ui/Skeleton.tsx";
import { SaveRelayDropdown } from "../saving/SaveRelayDropdown.tsx";
import "./RelayInfoCard.css";

const MAX_AVATARS = 10;

interface RelayInfoCardProps extends ComponentProps<"div"> {
  relayInfo?: RelayInfoRecord | undefined;
  /** People who have it among their favourites. */
  users?: string[];
}

/** A relay in a list of relays. */
export function RelayInfoCard({ relayInfo, users = [], className, ...props }: RelayInfoCardProps) {
  const { url, name, shortUrl, description } = relayInfo ?? {};
  const text = useMemo(
    () => (description ? createFakeEvent({ content: description }) : undefined),
    [description],
  );
  return (
    <div className={joinClasses("relay-card", className)} {...props}>
      <div className="relay-card-head">
        <RelayIcon url={url} className="relay-card-icon" />
        <div className="relay-card-names">
          <b dir="auto">{name || shortUrl}</b>
          {name && <small dir="ltr">{shortUrl}</small>}
        </div>
        {url && !IS_COMMUNITY_MODE && <SaveRelayDropdown urls={[url]} />}
      </div>
      {text && <ContentPreview event={text} className="relay-card-description" />}
      {users.length > 0 && <Supporters users={users} />}
    </div>
  );
}

function Supporters({ users }: { users: string[] }) {
  const t = useMessages();
  const { autoLoadProfilePicture } = useContentPolicy();
  const shown = autoLoadProfilePicture ? users.slice(0, MAX_AVATARS) : [];
  const otherCount = users.length - shown.length;
  return (
    <div className="relay-card-users">
      {t("Favorited by")}
      <span className="relay-card-avatars">
        {shown.map((pubkey) => (
          <SimpleUserAvatar key={pubkey} userId={pubkey} size="xSmall" />
        ))}
        {otherCount > 0 && <small>{shown.length > 0 ? `+${otherCount}` : otherCount}</small>}
      </span>
    </div>
  );
}

export function RelayInfoCardSkeleton({ className }: { className?: string }) {
  return (
    <div className={joinClasses("relay-card", className)}>
      <div className="relay-card-head">
        <Skeleton className="relay-icon relay-card-icon" />
        <div className="relay-card-names">
          <Skeleton className="relay-card-line" />
          <Skeleton className="relay-card-line" />
        </div>
      </div>
      <Skeleton className="relay-card-line" />
      <Skeleton className="relay-card-line" />
    </div>
  );
}
