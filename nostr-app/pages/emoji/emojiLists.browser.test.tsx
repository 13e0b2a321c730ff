import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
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
