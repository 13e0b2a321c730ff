import { npubEncode, nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { toast } from "../../providers/toast.ts";
import { createTestDevice } from "../../services/settings/testStorage.ts";
import { eventually } from "../eventually.ts";
import { startTestAccounts } from "../testAccounts.ts";
import { provideViewedPageState } from "./addressLogin.ts";

function createKey() {
  const key = generateSecretKey();
  return { pubkey: getPublicKey(key), nsec: nsecEncode(key) };
}
const [ada, ben] = [createKey(), createKey()];

const cleanAddress = location.href.replace(/#.*/, "");

beforeEach(() => {
  vi.spyOn(toast, "error").mockReturnValue(0);
  history.pushState(null, "", cleanAddress);
});
afterEach(() => void vi.restoreAllMocks());

/** A device on which Ben has an account. */
async function createBensDevice() {
  const { session, device, stop } = await startTestAccounts();
  await session.actions.nsecLogin(ben.nsec);
  stop();
  return createTestDevice(device);
}

function openLink(login: string) {
  history.replaceState({ index: 3 }, "", `${cleanAddress}#nostr-login=${login}`);
}

function expectNoTrace() {
  expect(location.href).toBe(cleanAddress);
  expect(JSON.stringify(history.state)).not.toContain("nsec");
}

test("a link logs in who has no account here, and the key leaves the address before anything is drawn", async () => {
  const confirm = vi.spyOn(window, "confirm");
  openLink(ada.nsec);
  const starting = startTestAccounts();
  await eventually(expectNoTrace);
  const { session } = await starting;
  expect(session.get().account).toEqual({ pubkey: ada.pubkey, signerType: "nsec" });
  expect(history.state).toEqual({ index: 3 });
  expect(confirm).not.toHaveBeenCalled();
});

test.each([
  { login: ada.nsec, isConfirmed: true, pubkey: ada.pubkey },
  { login: ada.nsec, isConfirmed: false, pubkey: ben.pubkey },
  { login: npubEncode(ada.pubkey), isConfirmed: true, pubkey: undefined },
  {
    login: `${ada.nsec.slice(0, -1)}1`,
    isConfirmed: true,
    pubkey: ben.pubkey,
    error: "Login failed: invalid nsec",
  },
  { login: "bunker://nobody", isConfirmed: true, pubkey: ben.pubkey, error: "Login failed: Invalid bunker" },
])("with an account here, $login (agreed: $isConfirmed)", async ({ login, isConfirmed, pubkey, error }) => {
  const device = await createBensDevice();
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(isConfirmed);
  openLink(login);
  const { session } = await startTestAccounts({ device });
  expect(session.get().account?.pubkey).toBe(pubkey);
  expect(vi.mocked(toast.error).mock.calls.map(([text]) => text)).toEqual(error ? [error] : []);
  for (const [question] of confirm.mock.calls)
    expect(question).toMatch(/^Switch account(\nnpub1\w+\.{3}\w+)?$/);
  expectNoTrace();
});

test("a page that was drawn before anybody has opened the link asks once it is shown", async () => {
  const device = await createBensDevice();
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(true);
  Object.defineProperty(document, "prerendering", { value: true, configurable: true });
  openLink(ada.nsec);
  const { session } = await startTestAccounts({ device, isWaiting: false });
  expect(confirm).not.toHaveBeenCalled();
  Reflect.deleteProperty(document, "prerendering");
  document.dispatchEvent(new Event("prerenderingchange"));
  await eventually(() => expect(session.get().account?.pubkey).toBe(ada.pubkey));
  expect(confirm).toHaveBeenCalledOnce();
});

test("keys that were meant for the site behind the link don't agree to its account", async () => {
  const device = await createBensDevice();
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(true);
  openLink(ada.nsec);
  const starting = startTestAccounts({ device });
  const pressing = setInterval(
    () => window.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" })),
    100,
  );
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(confirm).not.toHaveBeenCalled();
  clearInterval(pressing);
  await starting;
  expect(confirm).toHaveBeenCalledOnce();
});

test("a link opened while the client runs leaves the page on view as it was", async () => {
  const handlePopState = vi.fn();
  window.addEventListener("popstate", handlePopState);
  onTestFinished(() => window.removeEventListener("popstate", handlePopState));
  const { session } = await startTestAccounts({ device: await createBensDevice() });
  provideViewedPageState(() => ({ index: 7 }));
  const confirm = vi.spyOn(window, "confirm").mockReturnValue(true);
  location.hash = `nostr-login=${ada.nsec}`;
  await eventually(() => expect(session.get().account?.pubkey).toBe(ada.pubkey));
  expect(confirm).toHaveBeenCalledOnce();
  expectNoTrace();
  expect(history.state).toEqual({ index: 7 });
  expect(handlePopState).not.toHaveBeenCalled();
  history.back();
  await eventually(() => expect(handlePopState).toHaveBeenCalledOnce());
  expectNoTrace();
});
