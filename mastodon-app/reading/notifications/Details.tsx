/*
 * Picks the extra content below a notification's sentence by going through the cases in order and
 * returning at the first that fits. Types with content of their own come first, then a collection,
 * then the summary and details that the group brings as a fallback. A type whose own data is
 * missing falls through to those later cases, except for follow requests, which end at their own
 * branch.
 */
import { enhanceContent } from "../../core/content/enhanceContent.ts";
import { handleContentLinks } from "../../core/content/handleContentLinks.ts";
import { fullStop } from "../../core/i18n/fullStop.ts";
import { t } from "../../core/i18n/t.ts";
import { CollectionCard } from "../../core/kit/collections/CollectionCard.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { Link } from "../../core/kit/links/Link.tsx";
import { serverURL } from "../../core/util/serverURL.ts";
import { FollowRequestButtons } from "./FollowRequestButtons.tsx";
import type { DisplayGroup } from "./groupNotifications.ts";
import { MODERATION_WARNING_TEXTS, SEVERED_RELATIONSHIP_TEXTS } from "./NOTIFICATION_TEXTS.tsx";

/**
 * Takes HTML as a string and shows it with links handled by the click listener on the container.
 * It hands over neither emojis nor mentions, as its callers have only the text.
 */
export const ServerHTML = ({ html, instance }: { html: string; instance: string }) => (
  // biome-ignore lint/a11y/noStaticElementInteractions: the links inside are what is pressed
  // biome-ignore lint/a11y/useKeyWithClickEvents: as above
  <div
    class="notification-content"
    dir="auto"
    onClick={handleContentLinks({ instance })}
    dangerouslySetInnerHTML={{ __html: enhanceContent(html) }}
  />
);

/** A page of the user's own server, outside the client */
const LearnMore = ({ path, instance }: { path: string; instance: string }) => (
  <>
    <br />
    <a class="text-link" href={`${serverURL(instance)}${path}`} target="_blank" rel="noopener noreferrer">
      {t("Learn more")} <Icon icon="external" size="s" />
    </a>
    {fullStop()}
  </>
);

interface DetailsProps {
  group: DisplayGroup;
  type: string;
  instance: string;
  /**
   * Used by the follow request buttons alone, so that the answer is given for the account that was
   * asked.
   */
  accessToken?: string;
}

/** What some types of notifications have to say or to ask beside their sentence. */
export function Details({ group, type, instance, accessToken }: DetailsProps) {
  const { account, event, moderationWarning, annualReport, fallback, collection } = group;
  // Without an account there is nobody to answer, so nothing is drawn, not even the fallback.
  if (type === "follow_request") {
    return account ? <FollowRequestButtons accountID={account.id} accessToken={accessToken} /> : null;
  }
  if (type === "severed_relationships" && event) {
    // The defaults let an incomplete event still fill the text. A reason that the table doesn't
    // know yields no sentence, and only the link remains.
    const { type: reason = "", targetName = "", followersCount = 0, followingCount = 0 } = event;
    return (
      <p>
        {SEVERED_RELATIONSHIP_TEXTS[reason]?.({ from: instance, targetName, followersCount, followingCount })}
        <LearnMore path="/severed_relationships" instance={instance} />
      </p>
    );
  }
  if (type === "moderation_warning" && moderationWarning) {
    // The table holds untranslated messages, so the text goes through t here. With an unknown
    // action the paragraph keeps just its link.
    const text = MODERATION_WARNING_TEXTS[moderationWarning.action ?? ""];
    return (
      <p>
        {text && t(text)}
        <LearnMore
          path={`/disputes/strikes/${encodeURIComponent(moderationWarning.id ?? "")}`}
          instance={instance}
        />
      </p>
    );
  }
  if (type === "annual_report" && annualReport) {
    return (
      <p>
        <Link class="text-link" to={`/annual_report/${annualReport.year}`}>
          {t("View #Wrapstodon")}
        </Link>
      </p>
    );
  }
  // Not bound to a type: whatever wasn't answered above and has a collection shows its card.
  if (collection) return <CollectionCard collection={collection} instance={instance} />;
  if (!fallback?.summary) return null;
  // The summary serves twice: alone when there are no details, otherwise as the always visible
  // head of a block that unfolds them.
  const summary = <ServerHTML html={fallback.summary} instance={instance} />;
  if (!fallback.details) return summary;
  return (
    <details>
      <summary>{summary}</summary>
      <ServerHTML html={fallback.details} instance={instance} />
    </details>
  );
}
