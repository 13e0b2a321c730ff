import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { useState } from "react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { getTestRelay } from "../../../practice/nostr/testRelay.ts";
import { ZirarazuruvPopupClosedError } from "../../services/custody/custodyErrors.ts";
import { keyCustodyService } from "../../services/custody/keyCustodyService.ts";
import { DEFAULT_OPERATOR_ORIGINS } from "../../services/custody/operators.ts";
import { eventually } from "../eventually.ts";
import { createTestBunker } from "../signers/testBunker.ts";
import { startProviders } from "../testProviderChain.tsx";
import { OperatorListEditor } from "./OperatorListEditor.tsx";
import { RecoverPrivateKeyDialog } from "./RecoverPrivateKeyDialog.tsx";
import "../../ui/tokens.css";

const TOKEN = { raw: "", email: "ada@mail.example", createdAt: 0 };
const CENTRAL = "https://central.example";

beforeEach(() => {
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

const getButton = (name: string) => page.getByRole("button", { name, exact: true });

async function openGoogleLogin(relayName: string) {
  const relay = getTestRelay(relayName);
  const bunker = await createTestBunker(relay.url);
  onTestFinished(bunker.close);
  const providers = await startProviders([relay]);
  await providers.act(() => providers.get().nostr.startLogin());
  await getButton("Google").click();
  const startLogin = vi
    .spyOn(keyCustodyService, "startLogin")
    .mockResolvedValue({ token: TOKEN, hasAccount: false });
  const finishLogin = vi.spyOn(keyCustodyService, "finishLogin");
  return {
    ...providers,
    relay,
    bunker,
    startLogin,
    finishLogin,
    login: { bunkerUrl: bunker.url, central: CENTRAL },
  };
}

test("a new account is registered once, however often its login fails, and gets its first lists", async () => {
  const { get, relay, bunker, startLogin, finishLogin, login } = await openGoogleLogin("custody-new");
  startLogin.mockRejectedValueOnce(new ZirarazuruvPopupClosedError());
  await getButton("Continue with Google").click();
  await expect.element(getButton("Continue with Google")).toBeEnabled();
  await getButton("Continue with Google").click();
  await expect.element(getButton("Create account")).toBeDisabled();
  await page.getByRole("checkbox").click();

  finishLogin.mockRejectedValueOnce(new Error("Central server registration failed"));
  await getButton("Create account").click();
  await expect.element(page.getByText("Central server registration failed")).toBeVisible();
  await expect.element(getButton("Generate new key")).toBeEnabled();
  finishLogin.mockImplementation(async (_central, _token, creation, onProgress) => {
    if (creation?.secretKey) bunker.adopt(creation.secretKey);
    onProgress("loggingIn");
    return login;
  });
  bunker.handle = () => Promise.reject(new Error("not ready"));
  await getButton("Try again").click();
  await expect.element(page.getByText("not ready")).toBeVisible();
  await expect.element(getButton("Generate new key")).not.toBeInTheDocument();
  bunker.handle = bunker.carryOut;
  await getButton("Try again").click();
  await eventually(() =>
    expect(get().nostr.account).toEqual({ pubkey: bunker.accountPubkey, signerType: "bunker" }),
  );
  const creations = finishLogin.mock.calls.map(([, , creation]) => creation);
  expect(creations).toEqual([expect.objectContaining({ threshold: 3 }), creations[0], undefined]);
  const newPubkey = getPublicKey(creations[0]?.secretKey ?? new Uint8Array());
  await eventually(async () => {
    const lists = await relay.stored({ authors: [newPubkey] });
    expect(new Set(lists.map(({ kind }) => kind))).toEqual(new Set([3, 10000, 10002]));
  });
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
});

test("who has closed the dialog doesn't become somebody else", async () => {
  const { get, bunker, startLogin, finishLogin, login } = await openGoogleLogin("custody-closed");
  startLogin.mockResolvedValue({ token: TOKEN, hasAccount: true });
  let answer = () => {};
  finishLogin.mockReturnValue(
    new Promise((resolve) => {
      answer = () => resolve(login);
    }),
  );
  await getButton("Continue with Google").click();
  await eventually(() => expect(finishLogin).toHaveBeenCalledOnce());
  document.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  answer();
  await finishLogin.mock.results[0]?.value;
  await new Promise(requestAnimationFrame);
  expect([bunker.requests, get().nostr.account]).toEqual([[], null]);
});

function Editor() {
  const [operators, onOperatorsChange] = useState<readonly string[]>(DEFAULT_OPERATOR_ORIGINS);
  const [threshold, onThresholdChange] = useState(3);
  return <OperatorListEditor {...{ operators, onOperatorsChange, threshold, onThresholdChange }} />;
}

test("operators are added and removed, and the threshold keeps to their number", async () => {
  await render(<Editor />);
  const field = page.getByRole("textbox", { name: "Add operator URL" });
  for (const [text, error] of [
    ["a b", "Invalid URL"],
    [`${DEFAULT_OPERATOR_ORIGINS[0]}/path`, "This operator is already added"],
  ]) {
    await field.fill(text ?? "");
    await getButton("Add").click();
    await expect.element(page.getByText(error ?? "")).toBeVisible();
  }
  await field.fill("localhost:3000");
  await getButton("Add").click();
  const rows = page.getByRole("listitem");
  await expect.element(rows.last()).toHaveTextContent("localhost:3000");
  for (let count = 6; count > 2; count--) await rows.last().getByRole("button").click();
  await expect.element(page.getByRole("status")).toHaveTextContent("2");
  for (const button of rows.getByRole("button").all()) await expect.element(button).toBeDisabled();
  await expect.element(getButton("+")).toBeDisabled();
  await expect.element(getButton("−")).toBeDisabled();
});

test("an answer to a dialog that was closed shows no key in the next one", async () => {
  const [first, second] = [generateSecretKey(), generateSecretKey()].map((key) => ({
    pubkey: getPublicKey(key),
    nsec: nsecEncode(key),
  }));
  if (!first || !second) throw new Error("No keys");
  let answer = (_nsec: string) => {};
  vi.spyOn(keyCustodyService, "recoverNsecInDesktop").mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const draw = (open: boolean, { pubkey }: { pubkey: string }) => (
    <RecoverPrivateKeyDialog open={open} central={CENTRAL} pubkey={pubkey} />
  );
  const { rerender } = await render(draw(true, first));
  await getButton("Start recovery").click();
  await rerender(draw(false, first));
  await rerender(draw(true, second));
  answer(first.nsec);
  await new Promise(requestAnimationFrame);
  await expect.element(getButton("Start recovery")).toBeEnabled();
  expect(document.body.innerHTML).not.toContain(first.nsec);
});
