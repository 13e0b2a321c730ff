import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test } from "vitest";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { PollNote } from "./PollNote.tsx";

test("all options of an ordinary poll come at once, so that nothing below them moves", () => {
  const { wrapper: Providers } = createTestProviders();
  const tags = Array.from({ length: 12 }, (_, index) => ["option", `${index}`, `Soup ${index}`]);
  const box = document.body.appendChild(document.createElement("div"));
  const root = createRoot(box);
  onTestFinished(() => {
    root.unmount();
    box.remove();
  });
  flushSync(() =>
    root.render(
      <Providers>
        <PollNote event={createFakeEvent({ kind: 1068, tags })} />
      </Providers>,
    ),
  );
  expect(box.querySelectorAll(".poll-option")).toHaveLength(12);
});
