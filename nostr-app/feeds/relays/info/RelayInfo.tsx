/*
 * Fetches a relay's info record and lays it out as a description, a set of actions and the
 * reviews. The record is passed down, so the parts don't fetch it again. Membership is looked up
 * once among the actions and shared by the controls for joining and the button for writing. News
 * of an admission travels the other way, from those controls up to the caller.
 */
import { Mail, PencilLine } from "lucide-react";
import { Fragment, type ReactNode } from "react";
import { UserAvatar } from "../../../accounts/people/UserAvatar.tsx";
import { Username } from "../../../accounts/people/Username.tsx";
import { Content } from "../../../notes/content/Content.tsx";
import { Collapsible } from "../../../notes/inline/Collapsible.tsx";
import { useComposer } from "../../../providers/contexts/ComposerContext.ts";
import { useNostr } from "../../../providers/contexts/NostrContext.ts";
import { useFetchRelayInfo } from "../../../providers/hooks/useFetchRelayInfo.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import type { RelayInfoRecord } from "../../../services/database/records.ts";
import { normalizeHttpUrl } from "../../../services/util/url.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { RelayIcon } from "../../../ui/images/RelayIcon.tsx";
import { joinClasses } from "../../../ui/joinClasses.ts";
import { RelayMembershipControls } from "../membership/RelayMembershipControls.tsx";
import { type RelayMembership, useRelayMembership } from "../membership/useRelayMembership.ts";
import { RelayReviewsSection } from "../reviews/RelayReviewsSection.tsx";
import { RelayShareButtons } from "./RelayShareButtons.tsx";
import "./RelayInfo.css";

interface RelayInfoProps {
  url: string;
  className?: string;
  /** A relay for members has admitted the current account. */
  onAdmission?: () => void;
}

/** What a relay says about itself, what one can do there, and what others think of it. */
export function RelayInfo({ url, className, onAdmission }: RelayInfoProps) {
  const { relayInfo, isFetching } = useFetchRelayInfo(url);
  // Nothing is drawn until there is a record, so the parts below can rely on having one.
  if (isFetching || !relayInfo) return null;
  // The key on the fragment remounts actions and reviews when the address changes, so that no
  // state of one relay carries over to the next. The description stays outside, as it keeps no
  // state of its own.
  return (
    <div className={joinClasses("relay-info", className)}>
      <RelayDescription relayInfo={relayInfo} />
      <Fragment key={url}>
        <RelayActions relayInfo={relayInfo} onAdmission={onAdmission} />
        <RelayReviewsSection relayUrl={url} />
      </Fragment>
    </div>
  );
}

function RelayDescription({ relayInfo }: { relayInfo: RelayInfoRecord }) {
  const t = useMessages();
  // Relays may leave out their tags. Repeated ones are dropped before drawing because the tag
  // serves as the React key: "a", "a", "b" gives two entries. An empty name gives way to the short
  // address, just like a missing one.
  const { url, shortUrl, name, description, tags = [] } = relayInfo;
  // The homepage is derived from the relay's own address, not from a field of its record. An empty
  // result leaves the entry out.
  const homepage = normalizeHttpUrl(url);
  return (
    <>
      <header className="relay-info-head">
        <RelayIcon url={url} className="relay-info-icon" />
        <h2 className="relay-info-name" dir="auto">
          {name || shortUrl}
        </h2>
        <RelayShareButtons url={url} />
      </header>
      {tags.length > 0 && (
        <ul className="relay-info-tags">
          {[...new Set(tags)].map((tag) => (
            <li key={tag}>{tag}</li>
          ))}
        </ul>
      )}
      {description && (
        <Collapsible threshold={400} collapsedHeight={240} className="relay-info-description">
          <Content content={description} />
        </Collapsible>
      )}
      {homepage && (
        <dl>
          <Fact label={t("Homepage")}>
            <a href={homepage} target="_blank" rel="noreferrer" className="relay-info-link" dir="ltr">
              {homepage}
            </a>
          </Fact>
        </dl>
      )}
      <RelayFacts relayInfo={relayInfo} />
    </>
  );
}

/**
 * A term and its value belong in a description list, so this must be placed inside a dl; HTML
 * allows the div that groups the two.
 */
function Fact({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="relay-fact">
      <dt>{label}</dt>
      <dd>{children}</dd>
    </div>
  );
}

function RelayFacts({ relayInfo }: { relayInfo: RelayInfoRecord }) {
  const t = useMessages();
  const { pubkey, contact, software, version } = relayInfo;
  // Avoids an empty list when the relay tells none of this.
  if (!pubkey && !contact && !software && !version) return null;
  return (
    <dl className="relay-facts">
      {pubkey && (
        <Fact label={t("Operator")}>
          <UserAvatar userId={pubkey} size="small" />
          <Username userId={pubkey} />
        </Fact>
      )}
      {typeof contact === "string" && contact && (
        <Fact label={t("Contact")}>
          <Mail aria-hidden />
          {contact}
        </Fact>
      )}
      {software && <Fact label={t("Software")}>{software.split("/").at(-1)}</Fact>}
      {version && <Fact label={t("Version")}>{version}</Fact>}
    </dl>
  );
}

/** Joining, and writing something there. */
function RelayActions({
  relayInfo,
  onAdmission,
}: {
  relayInfo: RelayInfoRecord;
  onAdmission: RelayInfoProps["onAdmission"];
}) {
  const t = useMessages();
  const { checkLogin } = useNostr();
  // May be missing where no composer is provided, and then the button isn't drawn.
  const { openPostEditor } = useComposer();
  // This is the only lookup; the controls get its result rather than calling the hook themselves,
  // so that they and the button below agree on who is a member.
  const known = useRelayMembership(relayInfo);
  const membership: RelayMembership = {
    ...known,
    // Overrides the function spread in above, so that the controls report an admission without
    // knowing of the caller. Membership is recorded first, so it is already set when the caller
    // reacts. Leaving is recorded too, but not reported.
    setMember(pubkey, isMember) {
      known.setMember(pubkey, isMember);
      if (isMember) onAdmission?.();
    },
  };
  // A relay without support for membership is open to writers. One with it shows the button to
  // members only: supported and not a member gives false.
  const mayWrite = !membership.isSupported || membership.isMember;
  return (
    <>
      <RelayMembershipControls relayInfo={relayInfo} membership={membership} />
      {mayWrite && openPostEditor && (
        <Button
          size="lg"
          className="relay-wide-button"
          onClick={() => checkLogin(() => openPostEditor({ openFrom: [relayInfo.url] }))}
        >
          <PencilLine aria-hidden />
          {t("Share something on this Relay")}
        </Button>
      )}
    </>
  );
}
