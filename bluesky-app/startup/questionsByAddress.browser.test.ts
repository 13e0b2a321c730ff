import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { readyForQuestions } from "./questionsByAddress.ts";

const ready = vi.fn();
const openPage = (search: string) => void readyForQuestions({ ...window.location, search }).then(ready);

afterEach(() => {
  vi.useRealTimers();
  ready.mockClear();
});

test("whoever goes on pressing Enter as a link leads here has not agreed to what its address asks for", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  openPage("?force-logout");
  for (let press = 0; press < 3; press++) {
    await vi.advanceTimersByTimeAsync(900);
    await userEvent.keyboard("{Enter}");
  }
  expect(ready).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);
  expect(ready).toHaveBeenCalledOnce();
});

test("other addresses open without a pause", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  openPage("?q=kettle");
  openPage("");
  await vi.waitFor(() => expect(ready).toHaveBeenCalledTimes(2));
});
