import { useState } from "preact/hooks";
import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { stubServer } from "../../core/api/testServer.ts";
import { clearPage, draw, find } from "../../core/kit/testPage.tsx";
import { type ComposePoll, NEW_POLL } from "../form/fields.ts";
import { PollEditor } from "./PollEditor.tsx";

afterEach(() => {
  clearPage();
  vi.unstubAllGlobals();
});

it("a choice in Hindi has as much room as the server gives it, which counts letters with their vowel signs", async () => {
  stubServer(() => []);
  function Poll() {
    const [poll, setPoll] = useState<ComposePoll | undefined>(NEW_POLL);
    return (
      poll && (
        <PollEditor poll={poll} lang="hi" disabled={false} onInput={setPoll} maxCharactersPerOption={10} />
      )
    );
  }
  draw(<Poll />);
  const choice = find<HTMLInputElement>(".poll-choice input");
  await userEvent.fill(choice, "की".repeat(10));
  expect(choice.value).toBe("की".repeat(10));
  await userEvent.type(choice, "x");
  expect(choice.value).toBe("की".repeat(10));
});
