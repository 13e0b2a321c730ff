import { useState } from "react";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import type { PollCreateData } from "../../services/events/noteDrafts.ts";
import { PollCreateForm } from "./PollCreateForm.tsx";

function Form() {
  const [poll, setPoll] = useState<PollCreateData>({
    isMultipleChoice: false,
    options: ["", ""],
    relays: [],
  });
  return <PollCreateForm pollCreateData={poll} setPollCreateData={setPoll} setIsPoll={() => {}} />;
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
