import { useState } from "react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import type { PollCreateData } from "../../services/events/noteDrafts.ts";
import { PollCreateForm } from "./PollCreateForm.tsx";

function Form({ onChange }: { onChange?: (poll: PollCreateData) => void }) {
  const [poll, setPoll] = useState<PollCreateData>({
    isMultipleChoice: false,
    options: ["", ""],
    relays: [],
  });
  function handleChange(changed: PollCreateData) {
    setPoll(changed);
    onChange?.(changed);
  }
  return <PollCreateForm pollCreateData={poll} setPollCreateData={handleChange} setIsPoll={() => {}} />;
}

test("whoever mistakes morning for evening hears that nobody could vote", async () => {
  const screen = await render(<Form />);
  const end = screen.getByLabelText("End date", { exact: true });
  const notice = () => screen.getByRole("status").query()?.textContent;
  await end.fill("2020-05-01T08:00");
  await expect.poll(notice).toBe("Poll has ended");
  await end.fill("2999-05-01T08:00");
  await expect.poll(notice).toBeUndefined();
});

test("relays are told apart by the comma of any keyboard", async () => {
  const onChange = vi.fn<(poll: PollCreateData) => void>();
  const screen = await render(<Form onChange={onChange} />);
  await screen.getByRole("button", { name: "Advanced options" }).click();
  await screen.getByLabelText("Relay URLs").fill("wss://a.example، b.example，c.example d.example,");
  const urls = ["a", "b", "c", "d"].map((name) => `wss://${name}.example/`);
  expect(onChange.mock.lastCall?.[0].relays).toEqual(urls);
});
