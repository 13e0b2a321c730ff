/*
 * Draws the server's announcements as one collapsible block, or nothing when the list is empty.
 * Every announcement becomes one list item holding its own GuardedRow, which receives a function
 * and not a finished element, so the block itself passes on only the data. The numbered buttons
 * and the list items are made from the same array in the same order, and a ref to the list is all
 * that ties them together.
 */
import { useRef } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { getCurrentInstance } from "../../core/api/instance.ts";
import { enhanceContent } from "../../core/content/enhanceContent.ts";
import { handleContentLinks } from "../../core/content/handleContentLinks.ts";
import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { niceDateTime } from "../../core/kit/dates/niceDateTime.ts";
import { GuardedRow } from "../../core/kit/GuardedRow.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { AccountBlock } from "../../core/kit/people/AccountBlock.tsx";
import type { Announcement } from "./useNotificationExtras.ts";

function AnnouncementBlock({ announcement }: { announcement: Announcement }) {
  const { content, emojis, mentions, publishedAt, updatedAt } = announcement;
  const { instance } = clientApi();
  // The contact is optional: without one the announcement is drawn with no account above it.
  const contact = getCurrentInstance().contact?.account;
  // Both dates are formatted before drawing because the texts, not the raw dates, are compared
  // below. The "Updated" part is left out when its text is empty or reads the same as the
  // publication's, so a reader doesn't see one time twice.
  const [published, updated] = [niceDateTime(publishedAt), niceDateTime(updatedAt)];
  return (
    <article class="announcement">
      {contact && <AccountBlock account={contact} instance={instance} />}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the links inside are what is pressed */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        class="notification-content"
        dir="auto"
        onClick={handleContentLinks({ mentions, instance })}
        dangerouslySetInnerHTML={{ __html: enhanceContent(content, { emojis }) }}
      />
      <p class="insignificant">
        <time dateTime={publishedAt}>{published}</time>
        {updated && updated !== published && (
          <>
            {" • "}
            <RichText
              text="Updated <0>{0}</0>"
              values={[updated]}
              components={[<time dateTime={updatedAt} />]}
            />
          </>
        )}
      </p>
    </article>
  );
}

/** What the people behind the user's server want everybody to know. */
export function Announcements({ announcements }: { announcements: readonly Announcement[] }) {
  // Button and item are matched by position: the button labelled 3 has index 2 and scrolls to
  // children[2]. Another child put into the list before the items would shift all of them. If
  // there is no such child, the click does nothing.
  const list = useRef<HTMLUListElement>(null);
  // Stands after the ref, since hooks have to run in the same order on each draw.
  if (announcements.length === 0) return null;
  return (
    <details class="notifications-block">
      <summary>
        <Icon icon="announce" size="l" />
        <b>{t("{0, plural, one {Announcement} other {Announcements}}", [announcements.length])}</b>
        <small class="insignificant">{clientApi().instance}</small>
      </summary>
      {announcements.length > 1 && (
        <p class="announcement-numbers">
          {announcements.map(({ id }, index) => (
            <button
              key={id}
              type="button"
              class="btn plain small"
              onClick={() =>
                list.current?.children[index]?.scrollIntoView({ behavior: "smooth", block: "nearest" })
              }
            >
              {index + 1}
            </button>
          ))}
        </p>
      )}
      <ul ref={list}>
        {announcements.map((announcement) => (
          <li key={announcement.id}>
            <GuardedRow>{() => <AnnouncementBlock announcement={announcement} />}</GuardedRow>
          </li>
        ))}
      </ul>
    </details>
  );
}
