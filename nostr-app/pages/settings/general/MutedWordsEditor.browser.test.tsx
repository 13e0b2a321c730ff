import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ContentPolicyProvider } from "../../../providers/ContentPolicyProvider.tsx";
import { holdsMutedWord } from "../../../services/events/holdsMutedWord.ts";
import { localStorageService } from "../../../services/singletons.ts";
import { MutedWordsEditor } from "./MutedWordsEditor.tsx";

test("a word in capitals mutes what it means in any language", async () => {
  const { getByRole } = await render(
    <ContentPolicyProvider>
      <MutedWordsEditor />
    </ContentPolicyProvider>,
  );
  await getByRole("textbox").click();
  await userEvent.keyboard("ISPARTA{Enter}IPHONE{Enter}iphone{Enter}");
  const muted = localStorageService.getMutedWords();
  expect(muted).toHaveLength(2);
  const isMuted = (content: string) => holdsMutedWord({ content }, muted);
  expect(["ısparta", "Isparta", "an iPhone", "Ankara"].map(isMuted)).toEqual([true, true, true, false]);
});
