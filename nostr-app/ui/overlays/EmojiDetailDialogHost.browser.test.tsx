import { getDefaultStore } from "jotai";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { emojiDetailAtom } from "../../providers/contexts/emojiDetailAtom.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { EmojiDetailDialogHost } from "./EmojiDetailDialogHost.tsx";

test("the same emoji can be opened again after it was closed", async () => {
  await render(<EmojiDetailDialogHost>{({ url }) => <p>{url}</p>}</EmojiDetailDialogHost>, {
    wrapper: ScreenSizeProvider,
  });
  for (let time = 0; time < 2; time++) {
    getDefaultStore().set(emojiDetailAtom, { shortcode: "wave", url: "https://e.example/wave.png" });
    await expect.element(page.getByRole("dialog", { name: ":wave:" })).toHaveTextContent("wave.png");
    await userEvent.keyboard("{Escape}");
    await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
    expect(getDefaultStore().get(emojiDetailAtom)).toBeNull();
  }
});
