/*
 * Draws signed notes in a browser and checks which of them a muting reader gets to see. Each note
 * passes isHidden from useNoteRules first and the filtered card after that, below contexts that
 * carry the muted words and the muted person. The tests look for a note that must show before they
 * check that others are absent.
 */
import type { NostrEvent } from "nostr-tools/core";
import type { ReactNode } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FilteredNoteCard } from "../../notes/cards/NoteCard.tsx";
import { BookmarksProvider } from "../../providers/BookmarksProvider.tsx";
import { ContentPolicyContext, useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { MuteListContext, useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { ZapProvider } from "../../providers/ZapProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { useNoteRules } from "./useNoteRules.ts";

const [ada, ben, eve, me] = [createPerson(), createPerson(), createPerson(), createPerson()];
const { wrapper: Providers, page: account } = createTestProviders();

beforeEach(() => {
  // Profiles are answered on the spot, so drawing a card does not depend on a relay for them.
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => createBareProfile(id));
});

/** The reader has muted Ben, and whoever names him. */
function Muting({ words, children }: { words: string[]; children: ReactNode }) {
  // Spreading the surrounding value replaces only the muting fields, which is why this component
  // has to stand inside the providers.
  const policy = { ...useContentPolicy(), mutedWords: words, hideContentMentioningMutedUsers: true };
  const muteList = { ...useMuteList(), mutePubkeySet: new Set([ben.pubkey]), listPubkey: me.pubkey };
  return (
    <ContentPolicyContext value={policy}>
      <MuteListContext value={muteList}>{children}</MuteListContext>
    </ContentPolicyContext>
  );
}

/**
 * Either gate can keep a note away: the rules here, or the card's own filter.
 */
function ListedNote({ event }: { event: NostrEvent }) {
  const { isHidden } = useNoteRules({});
  return isHidden(event) ? null : <FilteredNoteCard event={event} />;
}

const drawNotes = (words: string[], notes: NostrEvent[]) =>
  render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <ZapProvider>
              <BookmarksProvider>
                <Muting words={words}>
                  {notes.map((note) => (
                    <ListedNote key={note.id} event={note} />
                  ))}
                </Muting>
              </BookmarksProvider>
            </ZapProvider>
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );

/**
 * Eve signs the repost, while the note inside keeps its own author and signature.
 */
const repost = (note: NostrEvent) =>
  eve.sign({ kind: 6, content: JSON.stringify(note), tags: [["e", note.id]] });

test("a muted word hides a repost whose note holds it, and none for what stands around the note", async () => {
  // The word "tags" is a field name in the JSON of both reposts, so searching the raw content
  // would hide the tea note as well. The other word is in lower case, though the note writes it
  // with a capital.
  await drawNotes(
    ["tags", "lantern"],
    ["A Lantern for sale", "Tea is ready"].map((content) => repost(ada.sign({ content }))),
  );
  await expect.element(page.getByText("Tea is ready")).toBeVisible();
  // Checked only once the other note is visible, since an empty page would pass as well.
  expect(document.body.textContent).not.toContain("Lantern");
});

test("one's own notes show, whatever words and people one has muted", async () => {
  const tags = [["p", ben.pubkey]];
  // The first note has both the muted word and Ben's tag; the other two have one each, so each
  // reason for hiding is tested alone.
  await drawNotes(
    ["lantern"],
    [
      me.sign({ content: "My lantern", tags }),
      ada.sign({ content: "Ada's lantern" }),
      ada.sign({ content: "Ada to Ben", tags }),
    ],
  );
  // The login comes after drawing, so the rules have to follow a change of account on a page that
  // already stands.
  account.logIn({ pubkey: me.pubkey });
  await expect.element(page.getByText("My lantern")).toBeVisible();
  expect(document.body.textContent).not.toContain("Ada");
});
