import type { NostrEvent } from "nostr-tools/core";
import { finalizeEvent, generateSecretKey } from "nostr-tools/pure";
import { expect, test, vi } from "vitest";
import { DesktopBridgePool, type DesktopRelays } from "./desktopBridgePool.ts";
import type { SignAuthEvent } from "./relayTypes.ts";

const draft = { kind: 22242, content: "", tags: [], created_at: 100 };
const event = finalizeEvent(draft, generateSecretKey());

function setUp(getSign: () => SignAuthEvent | undefined = () => undefined) {
  const handlers: Partial<Record<keyof DesktopRelays, (message: object) => void>> = {};
  const keep = (name: keyof DesktopRelays) => (handler: (message: never) => void) => {
    handlers[name] = (message) => Reflect.apply(handler, undefined, [message]);
  };
  const relays = {
    onSubEvent: keep("onSubEvent"),
    onSubEose: keep("onSubEose"),
    onSubClose: keep("onSubClose"),
    onAuthRequest: keep("onAuthRequest"),
    publish: vi.fn(async () => {}),
    auth: vi.fn(async () => {}),
    subscribe: vi.fn(async (_subId: string) => {}),
    closeSub: vi.fn(async () => {}),
    sendAuthResponse: vi.fn(),
    checkRelays: vi.fn(async () => {}),
    setNetworkOnline: vi.fn(async () => {}),
    close: vi.fn(),
    setAllowInsecure: vi.fn(),
    setTrustedInsecureRelayUrls: vi.fn(),
  } satisfies DesktopRelays;
  return { relays, handlers, pool: new DesktopBridgePool(relays, getSign) };
}

test("events reach their subscriber while it listens, and each delivery is noted", async () => {
  const { pool, relays, handlers } = setUp();
  const received: string[] = [];
  const events: NostrEvent[] = [];
  const subscription = pool.getRelay("relay.example").subscribe([{}], {
    receivedEvent: ({ url }) => void received.push(url),
    alreadyHaveEvent: () => events.length > 0,
    onevent: (one) => void events.push(one),
  });
  const deliver = () =>
    handlers.onSubEvent?.({
      subId: relays.subscribe.mock.calls[0]?.[0],
      event,
      relayUrl: "wss://relay.example",
    });
  deliver();
  deliver();
  subscription.close();
  deliver();
  expect(received).toEqual(["wss://relay.example/", "wss://relay.example/"]);
  expect(events).toEqual([event]);
});

test("a subscription that the shell can't open ends with the reason", async () => {
  const { pool, relays } = setUp();
  relays.subscribe.mockRejectedValue(new Error("no such relay"));
  const reason = await new Promise((resolve) => {
    pool.getRelay("relay.example").subscribe([{}], { onclose: resolve });
  });
  expect(reason).toBe("no such relay");
});

test.each([
  ["nobody is logged in", () => undefined, { error: "not logged in" }],
  ["the signer fails", () => async () => Promise.reject(new Error("refused")), { error: "refused" }],
  ["the signer signs", () => async () => event, { signedEvent: event }],
])("a login is answered when %s", async (_case, getSign, answer) => {
  const { relays, handlers } = setUp(getSign);
  handlers.onAuthRequest?.({ requestId: "7", authEvent: draft });
  await vi.waitFor(() => expect(relays.sendAuthResponse).toHaveBeenCalledWith({ requestId: "7", ...answer }));
});
