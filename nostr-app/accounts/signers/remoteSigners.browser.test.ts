/*
 * Lets the signers talk to a test bunker over a test relay that can drop connections, refuse them
 * or fall silent. Each test names a relay of its own, so that connections can be counted. The
 * bunker holds one of them: a count of 1 means that no client is left, 2 that one is connected.
 * Tests that need a slow, failing or absent answer replace the bunker's handle, and answer by hand
 * with send, write and carryOut.
 */
import { hexToBytes } from "@noble/hashes/utils.js";
import { generateSecretKey, getPublicKey, verifyEvent } from "nostr-tools/pure";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { toast } from "../../providers/toast.ts";
import { eventually } from "../eventually.ts";
import { BunkerLoginSigner } from "./BunkerLoginSigner.ts";
import { createNostrConnectUri } from "./bunkerPointer.ts";
import { NostrConnectSigner } from "./NostrConnectSigner.ts";
import { createTestBunker } from "./testBunker.ts";

const DRAFT = { kind: 1, content: "from afar", tags: [], created_at: 5 };

afterEach(() => void vi.restoreAllMocks());

async function startBunker(relayName: string) {
  const relay = getTestRelay(relayName);
  const bunker = await createTestBunker(relay.url);
  // Registered here, the bunker is closed also when an expectation fails halfway.
  onTestFinished(bunker.close);
  return { relay, bunker };
}

test("a remote signer lets a client in, and knows it again later", async () => {
  const { relay, bunker } = await startBunker("signers-login");
  const signer = new BunkerLoginSigner();
  await expect(signer.signEvent(DRAFT)).rejects.toThrow("Not logged in");
  expect(await signer.login(bunker.url)).toBe(bunker.accountPubkey);
  const event = await signer.signEvent(DRAFT);
  expect(event).toMatchObject({ ...DRAFT, pubkey: bunker.accountPubkey });
  expect(verifyEvent(event)).toBe(true);
  const url = signer.getBunkerUrl() ?? "";
  signer.close();
  // The connection that remains is the bunker's own.
  await eventually(async () => expect(await relay.connections()).toBe(1));

  // Emptied so that the check below sees only what the restored signer asks.
  bunker.requests.length = 0;
  // The same client key is what the bunker knows the client by. The URL to be stored goes without
  // the secret, which lets a client in only once.
  const restored = new BunkerLoginSigner(signer.getClientSecretKey());
  expect(url).not.toContain("secret");
  expect(await restored.login(url, false, undefined, bunker.accountPubkey)).toBe(bunker.accountPubkey);
  expect(await restored.getPublicKey()).toBe(bunker.accountPubkey);
  // With the account's key handed over and the connect step switched off, neither the login nor
  // getPublicKey has to ask the bunker.
  expect(bunker.requests).toEqual([]);

  await eventually(async () => expect(await relay.connections()).toBe(2));
  await relay.drop();
  await eventually(async () => expect(await relay.connections()).toBe(1));
  const pubkey = bunker.accountPubkey;
  // Both requests come after the drop, so they succeed only over a connection that was made anew.
  expect(await restored.nip44Decrypt(pubkey, await restored.nip44Encrypt(pubkey, "mine"))).toBe("mine");
  restored.close();
});

test("a signer is heard again after a request without a network", async () => {
  const { relay, bunker } = await startBunker("signers-offline");
  const signer = new BunkerLoginSigner();
  await signer.login(bunker.url);
  await relay.behave({ refusesConnections: true });
  await relay.drop();
  // The failed dial must not cost the pool its relay: the subscription on it is the one that hears
  // later answers, so ensureRelay puts the known relay back before it throws.
  await expect(signer.signEvent(DRAFT)).rejects.toThrow("Could not reach the remote signer");
  await relay.seen();
  await relay.behave({ refusesConnections: false });
  await eventually(async () => {
    // In a subscription request the third element is the filter. Other messages may have nothing
    // there, and Object() turns that into an empty object instead of an error.
    const asked = (await relay.seen()).map(({ message }) => Object(message[2])["#p"]);
    // Waits until the bunker itself listens again. A request sent earlier could pass while nobody
    // hears it.
    expect(asked).toContainEqual([bunker.pubkey]);
  });
  expect(await signer.signEvent(DRAFT)).toMatchObject(DRAFT);
  signer.close();
  await eventually(async () => expect(await relay.connections()).toBe(1));
});

test("a list that is too long for the signer's relay is called so, and the signer goes on", async () => {
  const { bunker } = await startBunker("signers-large");
  const signer = new BunkerLoginSigner();
  await signer.login(bunker.url);
  // Each tag takes about 73 characters as JSON, so 1500 of them make some 109 KB even before
  // encryption.
  const tags = Array.from({ length: 1500 }, () => ["p", bunker.pubkey]);
  await expect(signer.signEvent({ ...DRAFT, tags })).rejects.toThrow(/^Probably too large .*\(\d+ KB\)$/);
  // Repeated until it succeeds, because the first attempts after the refusal may still fail.
  await eventually(async () => expect(await signer.signEvent(DRAFT)).toMatchObject(DRAFT));
  signer.close();
});

test("a login that fails leaves no connection behind", async () => {
  const { relay, bunker } = await startBunker("signers-failing");
  const signer = new BunkerLoginSigner();
  // The bunker hears the request but never answers, so only the limit of 300 milliseconds can end
  // this login.
  bunker.handle = () => new Promise(() => {});
  await expect(signer.login(bunker.url, true, 300)).rejects.toThrow("Bunker connect timeout");
  bunker.handle = async () => {
    throw new Error("not today");
  };
  await expect(new BunkerLoginSigner().login(bunker.url)).rejects.toThrow("not today");
  // Back to the bunker's connection alone: the login that ran out of time and the one that was
  // refused have both closed theirs.
  await eventually(async () => expect(await relay.connections()).toBe(1));
  // This is neither a URL with a key of 64 hex digits nor a name with a dot in its host, so no
  // pointer comes of it.
  await expect(new BunkerLoginSigner().login("bunker://nobody")).rejects.toThrow("Invalid bunker");

  await relay.behave({ refusesConnections: true });
  await expect(new BunkerLoginSigner().login(bunker.url)).rejects.toThrow(
    "Could not reach the remote signer",
  );
});

test("an authorisation page opens only when it is a web page, and waits for a press where browsers want one", async () => {
  const { bunker } = await startBunker("signers-page");
  // Browsers let a page open windows only shortly after a press. The spy decides whether there has
  // been one.
  const isActive = vi.spyOn(navigator.userActivation, "isActive", "get").mockReturnValue(true);
  const info = vi.spyOn(toast, "info").mockReturnValue(0);
  const dismiss = vi.spyOn(toast, "dismiss");
  const open = vi.spyOn(window, "open").mockReturnValue(null);
  // Taken out before handle is replaced, so that the new handler can still give the regular
  // answer.
  const { carryOut, send } = bunker;
  const clientPubkeys: string[] = [];
  const signer = new BunkerLoginSigner();
  clientPubkeys.push(getPublicKey(hexToBytes(signer.getClientSecretKey())));
  const page = "https://signer.example/allow";
  // One address for each of the three logins below: a script that must not be opened, then the
  // page with a recent press, then the page without one.
  const addresses = ["javascript:alert(1)", page, page];
  bunker.handle = async (request) => {
    const address = request.method === "connect" ? addresses.shift() : undefined;
    // This message bears the request's id but doesn't settle it. The real result follows under the
    // same id.
    if (address) await send(clientPubkeys[0] ?? "", { id: request.id, result: "auth_url", error: address });
    return carryOut(request);
  };
  await signer.login(bunker.url);
  expect(open).not.toHaveBeenCalled();
  await signer.login(bunker.url);
  expect(open.mock.calls).toEqual([[page, "_blank", "noopener,noreferrer"]]);

  // Without a recent press the page is offered as a button in a toast, so the count of opened
  // windows stays at one.
  isActive.mockReturnValue(false);
  await signer.login(bunker.url);
  expect(open).toHaveBeenCalledOnce();
  const { id, action } = info.mock.lastCall?.[1] ?? {};
  // The toast goes away under the id it was shown with once the login has its answer, as its link
  // is of no more use.
  expect(dismiss).toHaveBeenLastCalledWith(id);
  expect(action).toMatchObject({ label: "Open link", onClick: expect.any(Function) });
  Object(action).onClick();
  // One window comes from the second login, the other from the press on the button.
  expect(open).toHaveBeenCalledTimes(2);
  signer.close();
});

test("the link to the signer's page stays while a request waits for it, whatever else is answered", async () => {
  const { bunker } = await startBunker("signers-two-requests");
  const { carryOut, send } = bunker;
  const signer = new BunkerLoginSigner();
  await signer.login(bunker.url);
  vi.spyOn(navigator.userActivation, "isActive", "get").mockReturnValue(false);
  const info = vi.spyOn(toast, "info").mockReturnValue(0);
  const dismiss = vi.spyOn(toast, "dismiss");
  const agreed = Promise.withResolvers<void>();
  // Only signing is held up until the user has agreed. Encryption is answered at once, so that one
  // request ends while the other still waits.
  bunker.handle = async (request) => {
    if (request.method === "sign_event") {
      const page = "https://signer.example/allow";
      await send(request.clientPubkey, { id: request.id, result: "auth_url", error: page });
      await agreed.promise;
    }
    return carryOut(request);
  };
  const signing = signer.signEvent(DRAFT);
  await eventually(() => expect(info).toHaveBeenCalledOnce());
  await signer.nip44Encrypt(bunker.accountPubkey, "mine");
  // The answered encryption must not take away the link that the signature still needs.
  expect(dismiss).not.toHaveBeenCalled();
  agreed.resolve();
  await signing;
  expect(dismiss).toHaveBeenCalledOnce();
  signer.close();
});

test("whoever has to agree on a page of the signer first has the time for it", async () => {
  const { bunker } = await startBunker("signers-slow-page");
  const { carryOut, send } = bunker;
  vi.spyOn(navigator.userActivation, "isActive", "get").mockReturnValue(true);
  const signer = new BunkerLoginSigner();
  const clientPubkey = getPublicKey(hexToBytes(signer.getClientSecretKey()));
  // Settles as soon as the signer opens the page, which shows that it has received the address.
  const opened = new Promise<void>((resolve) => {
    vi.spyOn(window, "open").mockImplementation(() => {
      resolve();
      return null;
    });
  });
  // Only then may the time pass, or the relay's answer to the signer comes too late.
  const isSent = Promise.withResolvers<void>();
  const agreed = Promise.withResolvers<void>();
  bunker.handle = async (request) => {
    if (request.method === "connect") {
      await send(clientPubkey, { id: request.id, result: "auth_url", error: "https://signer.example/allow" });
      isSent.resolve();
      await agreed.promise;
    }
    return carryOut(request);
  };
  // Only these two are replaced. Everything else that the sockets and the encryption rely on runs
  // in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const login = signer.login(bunker.url);
  await Promise.all([opened, isSent.promise]);
  // A whole minute goes by without a result, and the login has to outlast it because a page was
  // opened.
  await vi.advanceTimersByTimeAsync(60_000);
  agreed.resolve();
  expect(await login).toBe(bunker.accountPubkey);
  signer.close();
});

test("a signer that has read the client's address connects by itself, an impostor doesn't", async () => {
  const { relay, bunker } = await startBunker("signers-code");
  const clientKey = generateSecretKey();
  const clientPubkey = getPublicKey(clientKey);
  const uri = createNostrConnectUri({ clientPubkey, relays: [relay.url], secret: "shown" });
  const signer = new NostrConnectSigner(clientKey, uri);
  const login = signer.login();
  const impostor = await createTestBunker(relay.url);
  onTestFinished(impostor.close);
  // The client, the bunker and the impostor. Neither message is sent before all three are
  // connected.
  await eventually(async () => expect(await relay.connections()).toBe(3));
  // Both messages have the same id and come from keys that the client doesn't know yet. Only the
  // result tells them apart: it has to be the secret from the address.
  await impostor.send(clientPubkey, { id: "1", result: "guessed" });
  await bunker.send(clientPubkey, { id: "1", result: "shown" });
  const connection = await login;
  expect(connection.pubkey).toBe(bunker.accountPubkey);
  expect(connection.bunkerString).toContain(`bunker://${bunker.pubkey}?relay=`);
  // A second login gives the connection already made, although the bunker doesn't send the secret
  // again.
  expect(await signer.login()).toEqual(connection);
  // The client never asked the impostor for anything, not even which account it has.
  expect(impostor.requests).toEqual([]);
  signer.close();
});

test("a phone that sleeps while its user is in the signer app still hears the signer's answers", async () => {
  const { relay, bunker } = await startBunker("signers-asleep");
  const { carryOut } = bunker;
  // The answers are published while the client is away, so the relay has to hold them until it
  // returns.
  await relay.behave({ keepsPassingEvents: true });
  const clientKey = generateSecretKey();
  const clientPubkey = getPublicKey(clientKey);
  const uri = createNostrConnectUri({ clientPubkey, relays: [relay.url], secret: "shown" });

  /** The signer answers while the client has no connection. */
  async function answerAsleep(message: object) {
    // Refusing comes before dropping, or the client could be back before the answer is published
    // and would not have missed it.
    await relay.behave({ refusesConnections: true });
    await relay.drop();
    // Handed straight to the relay, so the bunker needs no connection at that moment either.
    await relay.publish(bunker.write(clientPubkey, message));
    await relay.behave({ refusesConnections: false });
  }
  const signer = new NostrConnectSigner(clientKey, uri);
  const login = signer.login();
  await eventually(async () => expect(await relay.connections()).toBe(2));
  await answerAsleep({ id: "1", result: "shown" });
  expect((await login).pubkey).toBe(bunker.accountPubkey);

  const asked = Promise.withResolvers<Parameters<typeof carryOut>[0]>();
  // Keeps the request and leaves it open: the answer shall come only through answerAsleep, under
  // the id that the client waits for.
  bunker.handle = (request) => {
    asked.resolve(request);
    return new Promise(() => {});
  };
  const signing = signer.signEvent(DRAFT);
  const request = await asked.promise;
  await answerAsleep({ id: request.id, result: await carryOut(request) });
  expect(await signing).toMatchObject(DRAFT);
  signer.close();
});

test("a request goes on when its connection breaks in a browser that calls that an error", async () => {
  const { relay, bunker } = await startBunker("signers-broken-line");
  const signer = new BunkerLoginSigner();
  await signer.login(bunker.url);
  await relay.behave({ keepsPassingEvents: true });
  const asked = Promise.withResolvers<Parameters<typeof bunker.carryOut>[0]>();
  bunker.handle = (request) => {
    asked.resolve(request);
    return new Promise(() => {});
  };
  const signing = signer.signEvent(DRAFT);
  const request = await asked.promise;
  // Plays a browser that reports an error on an open connection before it ends. SignerSocket has
  // removed the library's error handler by then. Were it still there, the waiting request would be
  // given up.
  for (const connection of signer["pool"]["relays"].values()) {
    connection["ws"]?.dispatchEvent(new Event("error"));
  }
  await relay.drop();
  // The client may not be connected again yet. It still gets this, as the relay keeps events and
  // the pool's subscription asks for recent ones too.
  await relay.publish(
    bunker.write(request.clientPubkey, { id: request.id, result: await bunker.carryOut(request) }),
  );
  expect(await signing).toMatchObject(DRAFT);
  signer.close();
});

test("who comes back to a page whose connection has died unnoticed is heard by the signer", async () => {
  const { relay, bunker } = await startBunker("signers-dead-line");
  const signer = new BunkerLoginSigner();
  await signer.login(bunker.url);
  await relay.seen();
  // Replaced only after the login, which thus runs in real time.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  await relay.behave({ isSilent: true });
  // The pool pings its relays on this event if the page is visible, and the silent relay leaves
  // the ping unanswered.
  document.dispatchEvent(new Event("visibilitychange"));
  // As long as the pool waits for a ping, after which it takes the connection for dead.
  await vi.advanceTimersByTimeAsync(10_000);
  // The relay has to answer again before the next step, in which the first new attempt falls due
  // after 1000 milliseconds.
  await relay.behave({ isSilent: false });
  await vi.advanceTimersByTimeAsync(1000);
  // Waiting for the relay below needs real timers again.
  vi.useRealTimers();
  await eventually(async () => {
    const asked = (await relay.seen()).map(({ message }) => Object(message[2])["#p"]);
    // The client's own key this time: its subscription has to be open again, or it could not hear
    // the signature.
    expect(asked).toContainEqual([getPublicKey(hexToBytes(signer.getClientSecretKey()))]);
  });
  expect(await signer.signEvent(DRAFT)).toMatchObject(DRAFT);
  signer.close();
});
