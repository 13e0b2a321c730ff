import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { EmojiPackNote } from "../../notes/kinds/EmojiPackNote.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import { clientService, emojiService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { EmojiPackList } from "./EmojiPackList.tsx";
import { MyEmojisSection } from "./MyEmojisSection.tsx";

test("nobody is told that there are no emoji before that is known", async () => {
  const { wrapper, page: account } = createTestProviders();
  const pages = { push: () => {}, pop: () => {} };
  await render(
    <SecondaryPageContext value={pages}>
      <MyEmojisSection />
      <EmojiPackList />
    </SecondaryPageContext>,
    { wrapper },
  );
  const claims = [page.getByText("No custom emojis yet"), page.getByText("no emoji packs found")];
  const pubkey = "a".repeat(64);
  account.logIn({ pubkey });
  for (const claim of claims) await expect.element(claim).not.toBeInTheDocument();
  account.logIn({ pubkey, areListsKnown: true });
  for (const claim of claims) await expect.element(claim).toBeVisible();
});

test("a set that was edited shows so at once, wherever it stands", async () => {
  const juno = createPerson();
  const createSet = (title: string, created_at: number) =>
    juno.sign({
      kind: 30030,
      content: "",
      tags: [
        ["d", "weather"],
        ["title", title],
      ],
      created_at,
    });
  await render(<EmojiPackNote event={createSet("Weather", 1_700_000_000)} />, createTestProviders());
  await expect.element(page.getByText("Weather")).toBeVisible();
  clientService.addEventToCache(createSet("Storms", 1_700_000_001));
  await emojiService.init(null);
  await expect.element(page.getByText("Storms")).toBeVisible();
});
