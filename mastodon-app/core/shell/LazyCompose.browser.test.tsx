import { afterEach, expect, it, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { clearPage, draw, find } from "../kit/testPage.tsx";
import { LazyCompose, provideComposer } from "./LazyCompose.tsx";

afterEach(clearPage);

it("can be left while its code doesn't come", async () => {
  provideComposer(() => new Promise(() => {}));
  const close = vi.fn();
  draw(<LazyCompose onClose={close} />);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => close.mock.calls.length).toBe(1);
  find("button").click();
  expect(close).toHaveBeenCalledTimes(2);
});
