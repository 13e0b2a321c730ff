import type { NostrEvent } from "nostr-tools/core";
import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { FilteredNoteCard } from "../../notes/cards/NoteCard.tsx";
import { BookmarksProvider } from "../../providers/BookmarksProvider.tsx";
import { ContentPolicyContext, useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { ZapProvider } from "../../providers/ZapProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { useNoteRules } from "./useNoteRules.ts";

const { wrapper: Providers } = createTestProviders();

function Muting({ words, children }: { words: string[]; children: ReactNode }) {
  const policy = useContentPolicy();
  return <ContentPolicyContext value={{ ...policy, mutedWords: words }}>{children}</ContentPolicyContext>;
}

function ListedNote({ event }: { event: NostrEvent }) {
  const { isHidden } = useNoteRules({});
  return isHidden(event) ? null : <FilteredNoteCard event={event} />;
}

test("a muted word hides a repost whose note holds it, and none for what stands around the note", async () => {
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => createBareProfile(id));
  const [ada, ben] = [createPerson(), createPerson()];
  const repost = (content: string) => {
    const note = ada.sign({ content });
    return ben.sign({ kind: 6, content: JSON.stringify(note), tags: [["e", note.id]] });
  };
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <ZapProvider>
              <BookmarksProvider>
                <Muting words={["tags", "lantern"]}>
                  <ListedNote event={repost("A Lantern for sale")} />
                  <ListedNote event={repost("Tea is ready")} />
                </Muting>
              </BookmarksProvider>
            </ZapProvider>
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  await expect.element(page.getByText("Tea is ready")).toBeVisible();
  expect(document.body.textContent).not.toContain("Lantern");
});
