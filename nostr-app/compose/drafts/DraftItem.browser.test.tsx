import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createPerson } from "../../services/client/testClient.ts";
import type { SignedPost } from "../../services/database/records.ts";
import { indexedDbService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { DraftItem } from "./DraftItem.tsx";

const juno = createPerson();

/** A post of Juno's that could not be sent. */
async function drawFailed(changes: Partial<SignedPost>) {
  const entry: SignedPost = {
    id: crypto.randomUUID(),
    pubkey: juno.pubkey,
    status: "failed",
    createdAt: 0,
    updatedAt: 0,
    signedEvent: juno.sign({ content: "Soup at eight" }),
    targetRelays: ["wss://harbour.example/"],
    ...changes,
  };
  await indexedDbService.putPostDraft(entry);
  const { wrapper: Providers } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <DraftItem entry={entry} onEdit={() => {}} />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  await expect.element(page.getByText('It waits until you press "Retry".')).toBeVisible();
  return { isKept: async () => (await indexedDbService.getPostDraft(entry.id)) !== undefined };
}

test.each([
  ["a post", {}, "Soup at eight"],
  [
    "a poll",
    { kind: 1068, content: "Soup?", tags: ["Leek", "Pea"].map((label) => ["option", label, label]) },
    "Soup?\nLeek\nPea",
  ],
])("the words of %s that no relay takes can be copied", async (_, draft, words) => {
  const writeText = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  onTestFinished(() => writeText.mockRestore());
  await drawFailed({ signedEvent: juno.sign({ content: "Soup at eight", ...draft }) });
  await page.getByRole("button", { name: "Copy" }).click();
  expect(writeText).toHaveBeenCalledWith(words);
});

test("a failed post that is nowhere else goes at once", async () => {
  const { isKept } = await drawFailed({});
  await page.getByRole("button", { name: "Delete" }).click();
  await expect.poll(isKept).toBe(false);
});

test("whoever deletes a post that may be out learns that it stays there", async () => {
  const { isKept } = await drawFailed({ mayBeOut: true });
  await page.getByRole("button", { name: "Delete" }).click();
  const question = page.getByRole("alertdialog");
  await expect.element(question).toHaveTextContent("Some relays may have this note already");
  expect(await isKept()).toBe(true);
  await question.getByRole("button", { name: "Delete" }).click();
  await expect.poll(isKept).toBe(false);
});
