import { expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { createTestProviders } from "../../../providers/testProviders.tsx";
import { clientService } from "../../../services/singletons.ts";
import { relayMembershipService } from "./relayMembershipService.ts";
import { useRelayMembership } from "./useRelayMembership.ts";

const relayInfo = {
  url: "wss://members.example/",
  shortUrl: "members.example",
  supported_nips: [43],
  pubkey: "f".repeat(64),
};

test("while a relay is asked again its last answer holds, so that nothing typed gets lost", async () => {
  const check = vi.spyOn(relayMembershipService, "checkMembership").mockResolvedValue(false);
  const { page, wrapper } = createTestProviders();
  const drawn: (boolean | undefined)[] = [];
  await renderHook(() => drawn.push(useRelayMembership(relayInfo).isMember), { wrapper });
  page.logIn({ pubkey: "a".repeat(64) });
  await expect.poll(() => check.mock.calls.length > 0 && drawn.at(-1) === false).toBe(true);
  const count = drawn.length;

  check.mockReturnValue(new Promise(() => {}));
  window.dispatchEvent(new Event("online"));
  await expect.poll(() => drawn.length).toBeGreaterThan(count);
  expect(drawn.slice(count)).not.toContain(undefined);
});

test("a relay that tells only those who have logged in is asked again after the press that allows it", async () => {
  const check = vi.spyOn(relayMembershipService, "checkMembership").mockResolvedValue(false);
  const { page, wrapper } = createTestProviders();
  const { result } = await renderHook(() => useRelayMembership(relayInfo).isMember, { wrapper });
  page.logIn({ pubkey: "a".repeat(64) });
  clientService.setCurrentRelays([relayInfo.url]);
  await expect.poll(() => check.mock.calls.length > 0 && result.current).toBe(false);

  check.mockResolvedValue(true);
  clientService.allowLogins([relayInfo.url]);
  await expect.poll(() => result.current).toBe(true);
});
