/*
 * Sets the device's clock off from the server's by `errorMs`, sends two requests to a stubbed
 * server, and then asks that a poll ending two hours after the server's time is open with about
 * 7200 seconds left.
 */
import { afterEach, expect, test, vi } from "vitest";
import { stubServer } from "../../core/api/testServer.ts";

afterEach(() => void vi.useRealTimers());

test.each([
  ["is right", 0],
  ["is a day ahead", 86_400_000],
  ["is a day behind", -86_400_000],
  ["is right, and the server tells the seconds until its limits begin anew", 0, 0, "120"],
  ["is right, and an answer of the day before was kept", 0, -86_400_000],
])(
  "a poll runs on for its time after an edit when the device's clock %s",
  async (_name, errorMs, keptMs = 0, seconds?: string) => {
    // Modules keep state between cases; both imports must come after this to share one fresh set.
    vi.resetModules();
    const { createRestClient } = await import("../../core/api/restClient.ts");
    const { getPollSeconds, isPollOver, readPoll } = await import("./fields.ts");
    const serverMs = 1_800_000_000_000;
    // Only `Date` is faked, so timers that awaited code may need still run.
    vi.useFakeTimers({ now: serverMs + errorMs, toFake: ["Date"] });
    const inSeconds = (seconds: number) => new Date(serverMs + seconds * 1000).toISOString();
    const resets = seconds ? [seconds, seconds] : [inSeconds(200), inSeconds(200 + keptMs / 1000)];
    // Each answer uses up one entry, hence two requests.
    stubServer(() => Response.json([], { headers: { "X-RateLimit-Reset": resets.shift() ?? "" } }));
    const masto = createRestClient("https://a.example", { getToken: () => "token" });
    for (let count = 0; count < 2; count++) await masto.v1.lists.list();

    const poll = readPoll({ options: ["Tea", "Coffee"], expiresAt: inSeconds(7200) });
    expect(isPollOver(poll)).toBe(false);
    // Passes from 6900 to 7500 seconds; a missing poll gives 0 and fails.
    expect(Math.abs((poll ? getPollSeconds(poll) : 0) - 7200)).toBeLessThanOrEqual(300);
  },
);
