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
import { HighlightNote } from "./HighlightNote.tsx";

const ADA = "a".repeat(64);
const SOURCE = createFakeEvent({
  id: "b".repeat(64),
  pubkey: ADA,
  content: `I had it from nostr:${npubEncode(ADA)} :vane: and gave it back`,
  tags: [["emoji", "vane", "data:,"]],
});

test("what one selects among names and pictures isn't called invented, and other words are", async () => {
  vi.spyOn(clientService, "fetchEvent").mockResolvedValue(SOURCE);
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
  const source = await draw(<Content event={SOURCE} />);
  await expect.poll(() => source.textContent).toContain("@Ada Ferry");
  getSelection()?.selectAllChildren(source);
  const passage = getSelection()?.toString().trim() ?? "";
  expect(passage).toContain("@Ada Ferry");

  const createHighlight = (content: string) =>
    createFakeEvent({ kind: 9802, content, tags: [["e", SOURCE.id, "", "source"]] });
  const notes = await draw(
    <>
      <HighlightNote event={createHighlight(passage)} />
      <HighlightNote event={createHighlight(`${passage} never`)} />
    </>,
  );
  await expect.poll(() => notes.querySelectorAll(".highlight-doubt").length).toBe(1);
});
