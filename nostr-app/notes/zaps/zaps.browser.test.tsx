import type { ReactElement, ReactNode } from "react";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MuteListContext, useMuteList } from "../../providers/contexts/MuteListContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { ZapProvider } from "../../providers/ZapProvider.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { createBareProfile } from "../../services/events/profile.ts";
import { EarlierPaymentError } from "../../services/lightning/unpaidZaps.ts";
import { clientService, lightningService, localStorageService, wallet } from "../../services/singletons.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { markListMoved } from "../../ui/lists/listMovement.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { stuffStatsService } from "../stats/stuffStatsService.ts";
import { TopReactions } from "../statsBar/TopReactions.tsx";
import { TopZaps } from "./TopZaps.tsx";
import { ZapButton } from "./ZapButton.tsx";

vi.mock(import("../../ui/controls/foreignPresses.ts"), { spy: true });

const [ADA, BEN, ME] = ["a".repeat(64), "b".repeat(64), "e".repeat(64)] as const;

afterEach(() => {
  localStorageService.setQuickZap(false);
  vi.restoreAllMocks();
});

/** A note with its zap button, and a wallet that pays when the test says so. */
async function drawButton({ isQuick = false, event = createFakeEvent({ pubkey: ADA }) } = {}) {
  localStorageService.setQuickZap(isQuick);
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => ({
    ...createBareProfile(id),
    lightningAddress: "ada@purse.example",
  }));
  const payments: ((isPaid: boolean) => void)[] = [];
  const zap = vi.spyOn(lightningService, "zap").mockImplementation(
    () =>
      new Promise((resolve, reject) => {
        payments.push((isPaid) =>
          isPaid ? resolve({ invoice: `bill ${event.id}`, preimage: "" }) : reject(new Error("No money")),
        );
      }),
  );
  const { wrapper: Providers, page: account } = createTestProviders();
  const draw = (element: ReactElement) => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
            <ZapProvider>
              <p>Some text beside it</p>
              {element}
            </ZapProvider>
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  await render(draw(<ZapButton stuff={event} />));
  account.logIn({ pubkey: ME, checkLogin: async (action) => action?.() });
  const button = page.getByRole("button", { name: "Zap", exact: false }).first();
  await expect.element(button).toBeEnabled();
  return { event, zap, payments, button };
}

const getZaps = (id: string) => stuffStatsService.getStuffStats(id)?.zaps?.map(({ amount }) => amount);

// A test may have brought the window to the front just now.
beforeEach(() => {
  const clock = vi.spyOn(performance, "now").mockReturnValue(Number.NEGATIVE_INFINITY);
  window.dispatchEvent(new FocusEvent("focus"));
  clock.mockRestore();
});

test("a dialog that was closed while the wallet pays doesn't let anybody pay twice", async () => {
  const { event, zap, payments, button } = await drawButton();
  await button.click();
  const send = page.getByRole("button", { name: "Zap 21 sats" });
  await send.dblClick();
  await userEvent.keyboard("{Escape}");
  await expect.element(send).not.toBeInTheDocument();
  await expect.element(button).toHaveAttribute("aria-disabled", "true");
  expect(zap).toHaveBeenCalledOnce();
  payments[0]?.(true);
  await expect.element(button).toBeEnabled();
  expect(getZaps(event.id)).toEqual([21]);
});

test("with quick zaps a press pays once, one that began beside the button nothing", async () => {
  const { zap, button } = await drawButton({ isQuick: true });
  await userEvent.dragAndDrop(page.getByText("Some text beside it"), button);
  expect(zap).not.toHaveBeenCalled();
  await button.dblClick();
  expect(zap).toHaveBeenCalledOnce();
});

test("a zap whose first payment may still arrive is paid again only after a question", async () => {
  const ask = vi.spyOn(toast, "warning").mockReturnValue(0);
  const { event, zap, payments, button } = await drawButton({ isQuick: true });
  zap.mockRejectedValueOnce(new EarlierPaymentError());
  await button.click();
  await expect.poll(() => ask.mock.calls[0]?.[0]).toMatch("may still arrive");
  expect(zap).toHaveBeenCalledOnce();
  Object(ask.mock.calls[0]?.[1]?.action).onClick();
  await expect.poll(() => zap.mock.lastCall?.[5]).toBe(true);
  await expect.poll(() => payments.length).toBe(1);
  payments[0]?.(true);
  await expect.poll(() => getZaps(event.id)).toEqual([21]);
});

test.each([
  ["a note that has just arrived may have taken the place of another", () => markListMoved(document.body)],
  ["another site's window may have closed above it", () => window.dispatchEvent(new FocusEvent("focus"))],
])("a quick zap asks while %s", async (_reason, begin) => {
  const { zap, button } = await drawButton({ isQuick: true });
  vi.spyOn(performance, "now").mockReturnValue(performance.now());
  begin();
  await button.click();
  await expect.element(page.getByRole("button", { name: "Zap 21 sats" })).toBeVisible();
  expect(zap).not.toHaveBeenCalled();
});

test("a double click opens the dialog, and neither closes it nor pays", async () => {
  const { zap, button } = await drawButton();
  await button.dblClick();
  const send = page.getByRole("button", { name: "Zap 21 sats" });
  await expect.element(send).toBeVisible();
  // A dialog that closes is still on the page for a moment.
  await expect.element(page.getByRole("dialog")).toHaveAttribute("data-state", "open");
  expect(zap).not.toHaveBeenCalled();
});

test("the dialog pays nothing by a press or a key that may have been meant for another site's window", async () => {
  const { zap, button } = await drawButton();
  await button.click();
  const send = page.getByRole("button", { name: "Zap 21 sats" });
  await expect.element(send).toBeVisible();
  vi.mocked(mayBeForeign).mockReturnValueOnce(true).mockReturnValueOnce(true);
  await send.click();
  await userEvent.keyboard("{Enter}");
  expect(zap).not.toHaveBeenCalled();
});

test("with quick zaps the keyboard opens the dialog first", async () => {
  const { zap } = await drawButton({ isQuick: true });
  await userEvent.tab();
  await userEvent.keyboard("{Enter}");
  await expect.element(page.getByRole("button", { name: "Zap 21 sats" })).toBeVisible();
  expect(zap).not.toHaveBeenCalled();
});

test("a quick zap asks for the amount where the settings name none", async () => {
  localStorageService.setDefaultZapSats(0);
  onTestFinished(() => localStorageService.setDefaultZapSats(21));
  const { zap, button } = await drawButton({ isQuick: true });
  await button.click();
  await expect.element(page.getByRole("textbox", { name: "Sats" })).toHaveValue("0");
  expect(zap).not.toHaveBeenCalled();
});

test("quick zaps go with the wallet: the next one pays nothing unasked", async () => {
  const { zap, button } = await drawButton({ isQuick: true });
  await wallet.disconnect();
  await button.click();
  await expect.element(page.getByRole("button", { name: "Zap 21 sats" })).toBeVisible();
  expect(zap).not.toHaveBeenCalled();
});

test("a zap that fails says why, and what was chosen stays", async () => {
  const showError = vi.spyOn(toast, "error").mockReturnValue(0);
  const { event, payments, button } = await drawButton();
  await button.click();
  const amount = page.getByRole("textbox", { name: "Sats" });
  await amount.fill("-5");
  await expect.element(amount).toHaveValue("21");
  await page.getByRole("button", { name: "4.2k" }).click();
  await page.getByRole("button", { name: "Zap 4200 sats" }).click();
  payments[0]?.(false);
  await expect.poll(() => showError.mock.calls[0]?.[0]).toBe("Zap failed: No money");
  await expect.element(amount).toHaveValue("4200");
  expect(getZaps(event.id)).toBeUndefined();
});

const WithoutBen = ({ children }: { children: ReactNode }) => (
  <MuteListContext value={{ ...useMuteList(), mutePubkeySet: new Set([BEN]) }}>{children}</MuteListContext>
);

test("who is muted says nothing by way of money or reactions", async () => {
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => createBareProfile(id));
  const event = createFakeEvent({ pubkey: ME });
  stuffStatsService.addZap(ADA, event.id, "one bill", 5, "Well said");
  stuffStatsService.addZap(BEN, event.id, "another bill", 100, "Read this");
  const react = (pubkey: string, content: string) =>
    createFakeEvent({ pubkey, content, kind: 7, tags: [["e", event.id]] });
  stuffStatsService.updateStuffStatsByEvents([react(ADA, "Hear, hear"), react(BEN, "Go away")]);
  const { wrapper: Providers } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <WithoutBen>
            <TopZaps stuff={event} />
            <TopReactions stuff={event} />
          </WithoutBen>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  await expect.element(page.getByText("Well said")).toBeVisible();
  await expect.element(page.getByText("Hear, hear")).toBeVisible();
  expect(document.body.textContent).not.toMatch(/Read this|Go away/);
});
