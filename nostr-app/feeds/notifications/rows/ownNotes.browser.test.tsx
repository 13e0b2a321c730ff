/*
 * Renders notification entries in a browser and checks that only the reader's own notes are called
 * "your note" or "your poll". In each case ann acts on two notes, one by the reader and one by
 * ben, and tags the reader both times. The descriptions on the page are then compared with the
 * expected ones.
 */
import { decode } from "nostr-tools/nip19";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { NotificationMarksContext } from "../../../providers/contexts/NotificationContext.ts";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../../services/client/testClient.ts";
import { clientService } from "../../../services/singletons.ts";
import { SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { NotificationEntry } from "../list/NotificationEntry.tsx";

const [me, ann, ben] = [createPerson(), createPerson(), createPerson()];
/**
 * Nothing counts as read and marking does nothing, so read marks have no influence on the result.
 */
const MARKS = {
  isNotificationRead: () => false,
  markNotificationAsRead: () => {},
  listenReadMarks: () => () => {},
};

// A missing foreign text means that the row for ben's note must not appear at all, as for a vote
// in somebody else's poll.
test.each([
  { kind: 1018, own: "voted in your poll", foreign: undefined },
  { kind: 6, own: "reposted your note", foreign: "reposted" },
  { kind: 7, own: "reacted to your note", foreign: "reacted to" },
  { kind: 9802, own: "highlighted your note", foreign: "mentioned you in a note" },
])("kind $kind says $own only of what the reader wrote", async ({ kind, own, foreign }) => {
  // The reader's note comes first, and this order carries through to the rendered rows, so the own
  // text is expected before the foreign one.
  const notes = [me, ben].map((author) => author.sign({ content: "The ladder is back" }));
  // Who knows only the id would look for it on the default relays alone.
  vi.spyOn(clientService, "fetchEvent").mockImplementation(async (code) => {
    // Only a code that names the reader as author is answered. The note is then picked by id
    // alone, so ben's note is found too and its row can show the foreign wording.
    const { type, data } = decode(code);
    return type === "nevent" && data.author === me.pubkey
      ? notes.find(({ id }) => id === data.id)
      : undefined;
  });
  const { page, wrapper: Providers } = createTestProviders();
  // A repost carries the whole note as JSON, since RepostNotification passes over one with empty
  // content. A reaction carries "+", which is drawn as a heart.
  const notifications = notes.map((note) =>
    ann.sign({
      kind,
      content: kind === 6 ? JSON.stringify(note) : kind === 7 ? "+" : "The ladder",
      tags: [
        ["e", note.id],
        ["p", me.pubkey],
      ],
    }),
  );
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <NotificationMarksContext value={MARKS}>
              {notifications.map((notification) => (
                <NotificationEntry key={notification.id} notification={notification} />
              ))}
            </NotificationMarksContext>
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  // The login comes after the first render, so the rows have to pick up the pubkey when it
  // changes.
  page.logIn({ pubkey: me.pubkey });
  const getDescriptions = () =>
    Array.from(document.querySelectorAll(".notification-description"), ({ textContent }) => textContent);
  // Targets arrive asynchronously, so the page is asked repeatedly until the texts match.
  await expect.poll(getDescriptions).toEqual(foreign ? [own, foreign] : [own]);
});
