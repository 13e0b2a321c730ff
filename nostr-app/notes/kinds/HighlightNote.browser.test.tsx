import { npubEncode } from "nostr-tools/nip19";
import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { Content } from "../content/Content.tsx";
import { EMBEDDED_TEXT_LIMIT, TextLimitContext } from "../inline/TextLimitContext.ts";
import { HighlightNote } from "./HighlightNote.tsx";

const ADA = "a".repeat(64);
const TEXT = `I had it from nostr:${npubEncode(ADA)} :vane: and gave it back`;

test("of an endless passage a list shows the beginning", async () => {
  const event = createFakeEvent({ kind: 9802, content: "word ".repeat(20_000) });
  const { container } = await render(
    <TextLimitContext value={EMBEDDED_TEXT_LIMIT}>
      <HighlightNote event={event} />
    </TextLimitContext>,
    createTestProviders(),
  );
  await expect.poll(() => container.textContent).toMatch(/^word .*\.\.\.$/);
  expect(container.textContent?.length).toBeLessThan(6000);
});

test.each([
  ["a plain note", TEXT],
  ["a note with markup", `**Yes.** ${TEXT}, as the [ledger](https://vane.example/7) says`],
])("what one selects in %s isn't called invented, and other words are", async (_, content) => {
  const tags = [["emoji", "vane", "data:,"]];
  const written = createFakeEvent({ id: "b".repeat(64), kind: 1, pubkey: ADA, content, tags });
  vi.spyOn(clientService, "fetchEvent").mockResolvedValue(written);
  const profile = { ...createBareProfile(ADA), username: "Ada Ferry", created_at: 1 };
  vi.spyOn(clientService, "fetchProfile").mockResolvedValue(profile);
  const { wrapper: Providers } = createTestProviders();
  const draw = async (notes: ReactNode) => {
    const { container } = await render(
      <ScreenSizeProvider>
        <UserPreferencesProvider>
          <Providers>
            <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>{notes}</SecondaryPageContext>
          </Providers>
        </UserPreferencesProvider>
      </ScreenSizeProvider>,
    );
    return container;
  };
  const source = await draw(<Content event={written} />);
  await expect.poll(() => source.textContent).toContain("@Ada Ferry");
  getSelection()?.selectAllChildren(source);
  const passage = getSelection()?.toString().trim() ?? "";
  expect(passage).toContain("@Ada Ferry");

  const createHighlight = (marked: string) =>
    createFakeEvent({ kind: 9802, content: marked, tags: [["e", written.id, "", "source"]] });
  const notes = await draw(
    <>
      <HighlightNote event={createHighlight(passage)} />
      <HighlightNote event={createHighlight(`${passage} never`)} />
    </>,
  );
  await expect.poll(() => notes.querySelectorAll(".highlight-doubt").length).toBe(1);
});
