import type { NostrEvent } from "nostr-tools/core";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { clientService } from "../../services/singletons.ts";
import { PollNote } from "./PollNote.tsx";

test("all options of an ordinary poll come at once, so that nothing below them moves, and none without end", () => {
  const { wrapper: Providers } = createTestProviders();
  const endless = "\u0915a".repeat(50_000);
  const tags = Array.from({ length: 12 }, (_, index) => ["option", `${index}`, `Soup ${index} ${endless}`]);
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
  // Layout would take minutes for all that is cut.
  expect(box.innerText.length).toBeLessThan(5000);
});

test("a poll that ends while it is on the screen says how, with the last votes, and takes no more", async () => {
  const ballots: NostrEvent[] = [];
  vi.spyOn(clientService, "fetchEvents").mockImplementation(async (urls, _, options) => {
    for (const ballot of ballots) options?.onevent?.(ballot);
    for (const url of urls) options?.onanswer?.(url);
    return [];
  });
  onTestFinished(() => void vi.restoreAllMocks());
  const endsAt = Math.floor(Date.now() / 1000) + 3600;
  const tags = [
    ["option", "a", "Soup"],
    ["endsAt", `${endsAt}`],
    ["relay", "wss://relay.example/"],
  ];
  const { wrapper } = createTestProviders();
  const poll = createFakeEvent({ id: "4".repeat(64), kind: 1068, tags });
  const screen = await render(<PollNote event={poll} />, { wrapper });
  await expect.element(screen.getByText("0 votes")).toBeVisible();
  ballots.push(createFakeEvent({ kind: 1018, created_at: endsAt - 1, tags: [["response", "a"]] }));
  vi.spyOn(Date, "now").mockReturnValue((endsAt + 1) * 1000);
  // As each minute.
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.element(screen.getByText("Poll has ended")).toBeVisible();
  await expect.element(screen.getByRole("button", { name: "Soup" })).toBeDisabled();
  await expect.element(screen.getByText("1 votes")).toBeVisible();
});

test("silent relays are not taken for a poll without votes, and whoever asks again hears of them", async () => {
  vi.spyOn(clientService, "fetchEvents").mockResolvedValue([]);
  const failure = vi.spyOn(toast, "error").mockReturnValue(0);
  onTestFinished(() => void vi.restoreAllMocks());
  const tags = [
    ["option", "a", "Soup"],
    ["endsAt", "10"],
    ["relay", "wss://relay.example/"],
  ];
  const { wrapper } = createTestProviders();
  const poll = createFakeEvent({ id: "5".repeat(64), kind: 1068, tags });
  const screen = await render(<PollNote event={poll} />, { wrapper });
  await screen.getByRole("button", { name: "Load results" }).click();
  await expect.poll(() => failure.mock.calls).toEqual([["No relay answered"]]);
  expect(screen.getByText("0 votes").elements()).toEqual([]);
});

test("a vote that only other relays take than the poll's is not called counted", async () => {
  vi.spyOn(clientService, "fetchEvents").mockImplementation(async (urls, _, options) => {
    for (const url of urls) options?.onanswer?.(url);
    return [];
  });
  vi.spyOn(clientService, "publishEvent").mockRejectedValue(new Error("blocked: not a member"));
  const failure = vi.spyOn(toast, "error").mockReturnValue(0);
  onTestFinished(() => void vi.restoreAllMocks());
  const tags = [
    ["option", "a", "Soup"],
    ["relay", "wss://relay.example/"],
  ];
  const { page, wrapper } = createTestProviders();
  const poll = createFakeEvent({ id: "6".repeat(64), kind: 1068, tags });
  const screen = await render(<PollNote event={poll} />, { wrapper });
  page.logIn({ pubkey: "a".repeat(64), publish: async () => createFakeEvent({ kind: 1018 }) });
  await screen.getByRole("button", { name: "Soup" }).click();
  await screen.getByRole("button", { name: "Vote", exact: true }).click();
  await expect.poll(() => failure.mock.calls[0]?.[0]).toBe("Failed to vote: blocked: not a member");
  await expect.element(screen.getByText("0 votes")).toBeVisible();
});

test("a vote that only the poll's relays take is not called failed", async () => {
  const voter = "a".repeat(64);
  const tags = [
    ["option", "a", "Soup"],
    ["relay", "wss://relay.example/"],
  ];
  const poll = createFakeEvent({ id: "7".repeat(64), kind: 1068, tags });
  const ballots: NostrEvent[] = [];
  vi.spyOn(clientService, "fetchEvents").mockImplementation(async (urls, _, options) => {
    for (const ballot of ballots) options?.onevent?.(ballot);
    for (const url of urls) options?.onanswer?.(url);
    return ballots;
  });
  const failure = vi.spyOn(toast, "error").mockReturnValue(0);
  onTestFinished(() => void vi.restoreAllMocks());
  const { page, wrapper } = createTestProviders();
  const screen = await render(<PollNote event={poll} />, { wrapper });
  page.logIn({
    pubkey: voter,
    async publish() {
      const response = [
        ["e", poll.id],
        ["response", "a"],
      ];
      ballots.push(createFakeEvent({ kind: 1018, pubkey: voter, tags: response }));
      throw new AggregateError([new Error("blocked: not a member")]);
    },
  });
  await screen.getByRole("button", { name: "Soup" }).click();
  await screen.getByRole("button", { name: "Vote", exact: true }).click();
  await expect.element(screen.getByText("1 votes")).toBeVisible();
  await expect.element(screen.getByRole("button", { name: "Vote", exact: true })).not.toBeInTheDocument();
  expect(failure).not.toHaveBeenCalled();
});
