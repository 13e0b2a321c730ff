import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { openSession } from "../start/openSession.ts";
import { createAccount } from "../storage/testStorage.ts";
import { returnToOpener, watchAuthPopup, watchOtherSignIns } from "./authPopup.ts";
import { beginSignIn } from "./beginSignIn.ts";
import { noteBeginning } from "./verifier.ts";

const SERVER = "a.example";

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  localStorage.credentialApplications = JSON.stringify({
    [SERVER]: { client_id: "old", client_secret: "s" },
  });
});

/** A server that knows these paths only. */
function stubAnswers(answers: Record<string, () => Response>): void {
  vi.stubGlobal("fetch", async (address: string | URL) => {
    const answer = answers[new URL(address).pathname];
    return answer ? answer() : Response.json({ error: "Record not found" }, { status: 404 });
  });
}

test.each([
  ["works", 200, undefined, "old"],
  ["works", 200, "https://elsewhere.example/", "new"],
  ["has been ended by the server", 401, undefined, "new"],
])("beside a login that %s (%i), registered for %s, the client signs in as %s", async (...row) => {
  const [, status, redirect_uri, clientID] = row;
  const application = { client_id: "old", client_secret: "s", redirect_uri };
  localStorage.credentialApplications = JSON.stringify({ [SERVER]: application });
  localStorage.accounts = JSON.stringify([createAccount(clientID, SERVER)]);
  stubAnswers({
    "/api/v1/accounts/verify_credentials": () => Response.json({ error: "Revoked" }, { status }),
    "/api/v1/apps": () => Response.json({ client_id: "new", client_secret: "s" }),
  });
  expect(new URL(await beginSignIn(SERVER)).searchParams.get("client_id")).toBe(clientID);
});

test.each([
  ["a second account", "client_id=old"],
  ["a first one", "Late"],
])("a server that takes requests and never answers holds %s up for 15 seconds", async (_, outcome) => {
  if (outcome === "Late") delete localStorage.credentialApplications;
  else localStorage.accounts = JSON.stringify([createAccount("1", SERVER)]);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(AbortSignal, "timeout").mockImplementation((milliseconds) => {
    const controller = new AbortController();
    setTimeout(() => controller.abort(new DOMException("Late", "TimeoutError")), milliseconds);
    return controller.signal;
  });
  vi.stubGlobal(
    "fetch",
    (_address: string, { signal }: RequestInit) =>
      new Promise((_, fail) => signal?.addEventListener("abort", () => fail(signal.reason))),
  );
  const ready = vi.fn();
  void beginSignIn(SERVER).then(ready, (error: Error) => ready(error.message));
  await vi.advanceTimersByTimeAsync(15_000);
  expect(ready).toHaveBeenCalledWith(expect.stringContaining(outcome));
});

test("whoever the server doesn't let in yet is told why", async () => {
  const reason = "Your login is currently pending approval";
  const alert = vi.spyOn(window, "alert").mockReturnValue();
  localStorage.instanceURL = SERVER;
  noteBeginning();
  stubAnswers({
    "/oauth/token": () => Response.json({ access_token: "token" }),
    "/api/v1/accounts/verify_credentials": () => Response.json({ error: reason }, { status: 403 }),
  });
  history.replaceState(null, "", "?code=1");
  expect(await openSession()).toEqual({ isLoggedIn: false });
  expect(alert.mock.calls).toEqual([[reason]]);
});

test("a code that this browser hasn't asked for, or no longer waits for, signs nobody in", async () => {
  vi.spyOn(window, "alert").mockReturnValue();
  const ask = vi.fn(() => Response.json({ error: "invalid_grant" }, { status: 400 }));
  stubAnswers({ "/oauth/token": ask });
  localStorage.instanceURL = SERVER;
  const open = async (search = "?code=1") => {
    history.replaceState(null, "", search);
    await openSession();
    return ask.mock.calls.length;
  };
  expect(await open()).toBe(0);
  noteBeginning();
  expect(await open()).toBe(1);
  expect(await open()).toBe(1);
  noteBeginning();
  await open("?error=access_denied");
  expect(await open()).toBe(1);
  noteBeginning();
  const now = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3_700_000);
  onTestFinished(() => now.mockRestore());
  expect(await open()).toBe(1);
});

test("a pop-up whose opener is gone signs in itself, and an opener that wakes up late leaves it alone", async () => {
  const messages: unknown[] = [];
  const popup = { closed: false, close: vi.fn(), opener: window } as unknown as Window;
  const onCode = vi.fn();
  onTestFinished(watchAuthPopup(popup, onCode, () => {}));
  vi.stubGlobal("opener", { closed: false, postMessage: (message: unknown) => messages.push(message) });
  expect(await returnToOpener("1")).toBe(false);
  expect(messages).toEqual([{ type: "oauth-callback", code: "1" }]);

  const receive = (isWaiting: boolean) => {
    Object.assign(popup, { opener: isWaiting ? window : window.opener });
    dispatchEvent(new MessageEvent("message", { data: messages[0], origin: location.origin }));
  };
  receive(false);
  expect(onCode).not.toHaveBeenCalled();
  expect(popup.close).not.toHaveBeenCalled();
  receive(true);
  expect(onCode).toHaveBeenCalledExactlyOnceWith("1");
  expect(popup.close).toHaveBeenCalled();
});

test("a page that has lost its pop-up hears of the account that signs in there, and of no other change", () => {
  const old = createAccount("1", SERVER, { accessToken: "old" });
  const save = (...accounts: object[]) => {
    localStorage.accounts = JSON.stringify(accounts);
    dispatchEvent(new StorageEvent("storage", { key: "accounts" }));
  };
  save(old);
  const onSignIn = vi.fn();
  onTestFinished(watchOtherSignIns(onSignIn));
  save({ ...old, updatedAt: 1 }, createAccount("3", SERVER, { accessToken: undefined }));
  expect(onSignIn).not.toHaveBeenCalled();
  const fresh = createAccount("2", SERVER, { accessToken: "new" });
  save(old, fresh);
  save(old, fresh);
  expect(onSignIn).toHaveBeenCalledExactlyOnceWith(fresh);
});
