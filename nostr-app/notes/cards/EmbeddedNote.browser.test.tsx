import type { NostrEvent } from "nostr-tools/core";
import { naddrEncode } from "nostr-tools/nip19";
import type { ReactNode } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { FollowListContext } from "../../providers/contexts/FollowListContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { ContentPreview } from "../contentPreview/ContentPreview.tsx";
import { EmbeddedNote, EmbeddedNotesProvider } from "./EmbeddedNote.tsx";
import { EmbeddedNoteCard } from "./NoteCard.tsx";

const ADA = "a".repeat(64);
const KIND = 34235;
const NOBODY = { followingSet: new Set<string>(), follow: async () => {}, unfollow: async () => {} };

afterEach(() => void vi.restoreAllMocks());

const getCode = (name: string) => naddrEncode({ kind: KIND, pubkey: ADA, identifier: name });

async function draw(notes: ReactNode) {
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => createBareProfile(id));
  const { wrapper: Providers } = createTestProviders();
  const { container } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <FollowListContext value={NOBODY}>
            <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
              <EmbeddedNotesProvider>{notes}</EmbeddedNotesProvider>
            </SecondaryPageContext>
          </FollowListContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  return container;
}

/** Shows the first of notes that quote others by their names, as in { a: "b b", b: "a" }. */
async function drawNotes(notes: Record<string, string>) {
  const events = new Map<string, NostrEvent>();
  for (const [name, quoted] of Object.entries(notes)) {
    const quotes = quoted.split(" ").filter(Boolean);
    const content = [`text of ${name}`, ...quotes.map((other) => `nostr:${getCode(other)}`)].join("\n");
    const tags = [["d", name]];
    events.set(getCode(name), createFakeEvent({ kind: KIND, pubkey: ADA, content, tags, created_at: 1 }));
  }
  vi.spyOn(clientService, "fetchEvent").mockImplementation(async (id) => events.get(id));
  const container = await draw(<EmbeddedNote noteId={getCode(Object.keys(notes)[0] ?? "")} />);
  return () => [
    container.querySelectorAll("article").length,
    container.querySelectorAll(".note-link").length,
  ];
}

const CHAIN = Object.fromEntries(Array.from({ length: 14 }, (_, level) => [`n${level}`, `n${level + 1}`]));

test.each([
  ["a note that holds itself", { self: "self" }, 1, 1],
  ["notes that hold each other", { a: "b", b: "a" }, 2, 1],
  ["a long chain", CHAIN, 11, 1],
  ["a note that is quoted many times", { one: "two ".repeat(25), two: "three three", three: "" }, 41, 25],
])("%s comes to an end", async (_, notes, cards, links) => {
  const count = await drawNotes(notes);
  await expect.poll(count).toEqual([cards, links]);
});

test("a reaction made of joined signs is no heart", async () => {
  const container = await draw(
    <EmbeddedNoteCard event={createFakeEvent({ kind: 7, pubkey: ADA, content: "🤦‍♀️" })} />,
  );
  await expect.poll(() => container.textContent).toContain("🤦‍♀️");
});

test.each([
  ["silent relays don't say that it is gone", false, "Try again later"],
  ["relays that answer do", true, "cannot be found"],
])("a quoted note that doesn't come: %s", async (_, isAnswered, words) => {
  vi.spyOn(clientService, "fetchEvent").mockResolvedValue(undefined);
  vi.spyOn(clientService, "isAnswered").mockReturnValue(isAnswered);
  const container = await draw(<EmbeddedNote noteId={getCode(`missing ${isAnswered}`)} />);
  await expect.poll(() => container.textContent).toContain(words);
});

test.each([
  ["silent relays don't say that it is gone", false, "Try again later"],
  ["relays that answer do", true, "not found"],
])("a repost without its note inside: %s", async (_, isAnswered, words) => {
  const tags = [["e", "1".repeat(64)]];
  const repost = createFakeEvent({ kind: 6, pubkey: ADA, tags });
  const code = getCode(`repost ${isAnswered}`);
  vi.spyOn(clientService, "fetchEvent").mockImplementation(async (id) => (id === code ? repost : undefined));
  vi.spyOn(clientService, "isAnswered").mockReturnValue(isAnswered);
  const container = await draw(
    <>
      <ContentPreview event={repost} />
      <EmbeddedNote noteId={code} />
    </>,
  );
  await expect.poll(() => container.querySelector(".preview-row")?.textContent).toContain(words);
  const quoteWords = isAnswered ? "cannot be found" : words;
  await expect.poll(() => container.querySelector(".preview-row ~ *")?.textContent).toContain(quoteWords);
});

test("a note that can't be drawn costs its own place and no other", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  const broken = createFakeEvent({ id: "no id", kind: 9999, pubkey: ADA });
  const container = await draw(
    <>
      <EmbeddedNoteCard event={broken} />
      <EmbeddedNoteCard event={createFakeEvent({ pubkey: ADA, content: "Still here" })} />
    </>,
  );
  await expect.poll(() => container.querySelector(".event-failure")?.textContent).toContain("9999");
  expect(container.textContent).toContain("Still here");
});

test("a quoted note neither decides on the direction of the text around it nor follows it", async () => {
  const quoted = createFakeEvent({ pubkey: ADA, content: "لا توجد ساعة معطلة" });
  const container = await draw(
    <>
      <div dir="auto" className="text">
        <EmbeddedNoteCard event={quoted} />
        He is right.
      </div>
      <div dir="auto" className="text">
        هو على حق
        <EmbeddedNoteCard event={quoted} />
      </div>
    </>,
  );
  await expect.poll(() => container.querySelectorAll("article").length).toBe(2);
  const getDirections = (selector: string) =>
    [...container.querySelectorAll(selector)].map((element) => getComputedStyle(element).direction);
  expect(getDirections(".text")).toEqual(["ltr", "rtl"]);
  expect(getDirections(".embedded-note")).toEqual(["ltr", "ltr"]);
});
