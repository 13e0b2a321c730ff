/*
 * Tests when nested answers fold behind a button and how many are drawn at once. Replies are
 * signed and put straight into the shared thread service, from which the component reads them.
 * That service outlives a single test, so each case uses a new parent key.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { BookmarksProvider } from "../../../providers/BookmarksProvider.tsx";
import { ScreenSizeProvider } from "../../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../../providers/UserPreferencesProvider.tsx";
import { ZapProvider } from "../../../providers/ZapProvider.tsx";
import { createPerson } from "../../../services/client/testClient.ts";
import { threadService } from "../../../services/singletons.ts";
import { SecondaryPageContext } from "../../../ui/navigation/SecondaryPageContext.ts";
import { SubReplies } from "./SubReplies.tsx";

/**
 * The key remounts SubReplies for another parent, so that an expanded state from the first thread
 * can't reach the second.
 */
function draw(parentKey: string, isStarting: boolean) {
  const { wrapper: Providers } = createTestProviders();
  return (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <BookmarksProvider>
              <ZapProvider>
                <SubReplies key={parentKey} parentKey={parentKey} opPubkey="" isStarting={isStarting} />
              </ZapProvider>
            </BookmarksProvider>
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
}

test("answers that come while a thread opens hide behind a button, and those in a conversation that is read don't", async () => {
  // The `reply` marker on the `e` tag makes `parentKey` the direct parent.
  const answer = (parentKey: string, content: string) => {
    const reply = createPerson().sign({ kind: 1, content, tags: [["e", parentKey, "", "reply"]] });
    return threadService.addRepliesToThread([reply], false);
  };
  // Public keys serve as parent ids here: both are 64 hex digits, and a new person gives one that
  // no other test has used.
  const [opened, read] = [createPerson().pubkey, createPerson().pubkey];

  const screen = await render(draw(opened, true));
  await answer(opened, "Who has the ladder?");
  await expect.element(screen.getByText("Who has the ladder?")).toBeVisible();
  // With `isStarting` true the single answer didn't count as being read, so the list was never
  // expanded and the second answer folds both away.
  await answer(opened, "The goat has it.");
  await expect.element(screen.getByRole("button", { name: "Show replies (2)" })).toBeVisible();

  await screen.rerender(draw(read, false));
  await answer(read, "Which goat?");
  await expect.element(screen.getByText("Which goat?")).toBeVisible();
  // Here the lone answer was drawn with `isStarting` false, which expanded the list. The second
  // one joins it in the open, and the first must still be there.
  await answer(read, "The one on the roof.");
  await expect.element(screen.getByText("The one on the roof.")).toBeVisible();
  await expect.element(screen.getByText("Which goat?")).toBeVisible();
});

test("of thousands of answers only those are drawn that somebody has read up to", async () => {
  const [{ pubkey: parentKey }, writer] = [createPerson(), createPerson()];
  const tags = [["e", parentKey, "", "reply"]];
  // 110 is just above the step of 100 in SubReplies, so one step leaves 10 rows over.
  const replies = Array.from({ length: 110 }, (_, place) =>
    writer.sign({ kind: 1, content: `${place}`, tags }),
  );
  // Added before the first render: the list starts with many answers, never with a lone one, and
  // so begins folded.
  threadService.addRepliesToThread(replies, false);
  const { container } = await render(draw(parentKey, false));
  await page.getByRole("button", { name: "Show replies (110)" }).click();
  const countRows = () => container.querySelectorAll(".sub-reply").length;
  await expect.poll(countRows).toBe(100);
  // The last child is the mark that follows the rows. Bringing it into view draws the remaining
  // 10, which makes 110.
  container.querySelector(".sub-replies")?.lastElementChild?.scrollIntoView();
  await expect.poll(countRows).toBe(110);
});
