/*
 * Runs the unlock gate in a real browser against a stubbed desktop bridge, from the status query
 * to the reload. Each test sets the answer of `getStatus`, starts the gate and checks its result:
 * false means that the client may start at once, true that a form was shown and the page reloads.
 * Where a form appears, the promise of the gate stays pending while the test types and presses,
 * and is awaited only at the end.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { desktopUnlockGate } from "./desktopUnlockGate.ts";

/**
 * `unlock` resolves to false for a wrong password instead of rejecting, so "Incorrect password" is
 * tested as an answer and not as a failure.
 */
const security = {
  getStatus: vi.fn(),
  setupPassword: vi.fn(async () => {}),
  unlock: vi.fn(async (password: string) => password === "right"),
  reset: vi.fn(async () => {}),
};
/**
 * Handed to the gate in place of its default, which would reload the page that runs the tests.
 */
const reload = vi.fn();

beforeEach(() => {
  vi.stubGlobal("corvaneDesktop", { security });
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  // Clears the recorded calls, so that counts such as `toHaveBeenCalledOnce` start from zero in
  // each test.
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

const press = (name: string) => userEvent.click(page.getByRole("button", { name, exact: true }));

// One condition decides each row: the first passes by its backend although `unlocked` is false,
// the second by `unlocked` although the backend is "password".
test.each([
  ["a keychain of the device", { backend: "keychain", unlocked: false, needsSetup: false }],
  ["an open store", { backend: "password", unlocked: true, needsSetup: false }],
])("%s needs no password", async (_, status) => {
  security.getStatus.mockResolvedValue(status);
  expect(await desktopUnlockGate(reload)).toBe(false);
  expect(reload).not.toHaveBeenCalled();
});

// The gate catches the rejection and goes on with an undefined status, which doesn't count as a
// password backend.
test("without an answer of the shell the client starts", async () => {
  security.getStatus.mockRejectedValue(new Error("no answer"));
  expect(await desktopUnlockGate(reload)).toBe(false);
});

test("a wrong password is told and can be corrected", async () => {
  security.getStatus.mockResolvedValue({ backend: "password", unlocked: false, needsSetup: false });
  // Not awaited here: the promise settles only after the form has been completed below.
  const isShown = desktopUnlockGate(reload);
  await userEvent.fill(page.getByLabelText("Password"), "wrong");
  await press("Unlock");
  await expect.element(page.getByRole("alert")).toHaveTextContent("Incorrect password");
  await userEvent.fill(page.getByLabelText("Password"), "right");
  await userEvent.keyboard("{Enter}");
  expect(await isShown).toBe(true);
  expect(reload).toHaveBeenCalledOnce();
  // The form must be gone by the time the gate resolves; `elements()` looks once and doesn't wait.
  expect(page.getByLabelText("Password").elements()).toHaveLength(0);
});

test("a new password has four characters and is typed twice", async () => {
  security.getStatus.mockResolvedValue({ backend: "password", unlocked: false, needsSetup: true });
  const isShown = desktopUnlockGate(reload);
  // "abc" is confirmed correctly, so only its length of 3 can be refused; "abcd" is long enough,
  // so only the differing confirmation can.
  const tries = [
    ["abc", "abc", "Password must be at least 4 characters"],
    ["abcd", "abce", "Passwords do not match"],
  ] as const;
  for (const [password, confirmation, message] of tries) {
    // Without `exact`, "Password" would also match the label "Confirm password".
    await userEvent.fill(page.getByLabelText("Password", { exact: true }), password);
    await userEvent.fill(page.getByLabelText("Confirm password"), confirmation);
    await press("Create password");
    await expect.element(page.getByRole("alert")).toHaveTextContent(message);
  }
  // The password field still holds "abcd" from the last try, so correcting the confirmation is
  // enough.
  await userEvent.fill(page.getByLabelText("Confirm password"), "abcd");
  await press("Create password");
  expect(await isShown).toBe(true);
  // A single call shows that the two refused tries never reached the bridge.
  expect(security.setupPassword.mock.calls).toEqual([["abcd"]]);
});

test("a forgotten password costs the data, after a warning; a failure leaves the form usable", async () => {
  security.getStatus.mockResolvedValue({ backend: "password", unlocked: false, needsSetup: false });
  // Holds for the first call only; the second press gets the resolving mock again.
  security.reset.mockRejectedValueOnce(new Error("disk full"));
  const isShown = desktopUnlockGate(reload);
  await press("Forgot password?");
  await press("Reset encrypted data");
  await press("Reset encrypted data");
  expect(await isShown).toBe(true);
  expect(security.reset).toHaveBeenCalledTimes(2);
});
