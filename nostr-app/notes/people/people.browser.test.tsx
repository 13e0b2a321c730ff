import { neventEncode, npubEncode } from "nostr-tools/nip19";
import type { ReactElement, ReactNode } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Username } from "../../accounts/people/Username.tsx";
import { FollowListContext } from "../../providers/contexts/FollowListContext.ts";
import { MuteListContext, useMuteList } from "../../providers/contexts/MuteListContext.ts";
import type { NostrValue } from "../../providers/contexts/NostrContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { toast } from "../../providers/toast.ts";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService, corvaneTranslateService } from "../../services/singletons.ts";
import { mayBeForeign } from "../../ui/controls/foreignPresses.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { EMBEDDED_TEXT_LIMIT, TextLimitContext } from "../inline/TextLimitContext.ts";
import { FollowButton } from "./FollowButton.tsx";
import { ProfileAbout } from "./ProfileAbout.tsx";
import { ProfileOptions } from "./ProfileOptions.tsx";
import { SilentPaymentBadge, shortenPaymentAddress } from "./SilentPaymentBadge.tsx";

vi.mock(import("../../ui/controls/foreignPresses.ts"), { spy: true });

const [ADA, BEN] = ["a".repeat(64), "b".repeat(64)] as const;

afterEach(() => void vi.restoreAllMocks());

async function draw(element: ReactElement, nostr: Partial<NostrValue> = {}) {
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (id) => ({
    ...createBareProfile(id),
    username: "Ada",
  }));
  const { wrapper: Providers, page: account } = createTestProviders();
  const push = vi.fn();
  const { container } = await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push, pop: () => {} }}>{element}</SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  account.logIn(nostr);
  return { container, push };
}

test("an about text has links, people and hashtags; a picture's address, notes and what stands within words stay text", async () => {
  const npub = npubEncode(ADA);
  const note = `nostr:${neventEncode({ id: BEN })}`;
  const about = `(${npub}) x${npub} #lamps https://one.example/a https://one.example/b.png ${note}`;
  const { container } = await draw(<ProfileAbout about={about} />);
  await expect.element(page.getByRole("link", { name: "@Ada" })).toBeVisible();
  const links = [...container.querySelectorAll("a")].map(({ textContent }) => textContent);
  expect(links).toEqual(["@Ada", "#lamps", "https://one.example/a"]);
  expect(container.textContent).toContain(`(@Ada) x${npub}`);
  expect(container.textContent).toContain(`b.png ${note}`);
});

test("a card draws only the beginning of a long about text", async () => {
  const { container } = await draw(
    <TextLimitContext value={EMBEDDED_TEXT_LIMIT}>
      <ProfileAbout about={"#lamps ".repeat(1000)} />
    </TextLimitContext>,
  );
  await expect.element(page.getByRole("link", { name: "#lamps" }).first()).toBeVisible();
  expect(container.querySelectorAll("a").length).toBeLessThanOrEqual(200);
});

test("an address without end leads where it says, and shows only how it begins", async () => {
  const url = `https://lamp.example/${"a,".repeat(5000)}b`;
  const { container } = await draw(<ProfileAbout about={url} />);
  await expect.poll(() => container.querySelector("a")?.href).toBe(url);
  expect(container.textContent?.length).toBeLessThan(2100);
});

test("a name that is cut short keeps its beginning, also where the page runs the other way", async () => {
  await draw(
    <div dir="rtl">
      <Username userId={ADA} />
    </div>,
  );
  await expect.element(page.getByRole("link", { name: "Ada" })).toHaveStyle({ direction: "ltr" });
});

test("an about text in another language is translated; a failure is told and keeps the text", async () => {
  const showError = vi.spyOn(toast, "error").mockReturnValue(0);
  const translate = vi.spyOn(corvaneTranslateService, "translate");
  translate
    .mockRejectedValueOnce(new Error("Insufficient balance."))
    .mockRejectedValueOnce(new Error("Failed to translate"))
    .mockResolvedValue("The lamp burns");
  const { container } = await draw(<ProfileAbout about="Лампа горит" />);
  await page.getByRole("button", { name: "Translate" }).click();
  await expect.poll(() => showError.mock.calls).toEqual([["Translation failed: Insufficient balance."]]);
  expect(container.textContent).toContain("Лампа горит");
  await page.getByRole("button", { name: "Translate" }).click();
  await expect.poll(() => showError.mock.lastCall).toEqual(["Translation failed"]);
  await page.getByRole("button", { name: "Translate" }).click();
  await expect.element(page.getByText("The lamp burns")).toBeVisible();
  await page.getByRole("button", { name: "Show original" }).click();
  await expect.element(page.getByText("Лампа горит")).toBeVisible();
});

/** Mutes Ben. */
function WithMutes({ children }: { children: ReactNode }) {
  const muteList = useMuteList();
  return <MuteListContext value={{ ...muteList, mutePubkeySet: new Set([BEN]) }}>{children}</MuteListContext>;
}

test.each([
  ["a visitor", null, BEN, ["Copy user ID"]],
  ["somebody who has muted them", ADA, BEN, ["Copy user ID", "Unmute user"]],
  ["others", BEN, ADA, ["Copy user ID", "Mute user privately", "Mute user publicly"]],
])("%s can do with people what makes sense", async (_who, ownPubkey, pubkey, labels) => {
  await draw(
    <WithMutes>
      <ProfileOptions pubkey={pubkey} />
    </WithMutes>,
    { pubkey: ownPubkey },
  );
  await page.getByRole("button", { name: "Profile options" }).click();
  await expect.element(page.getByRole("menuitem").first()).toBeVisible();
  expect(
    page
      .getByRole("menuitem")
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(labels);
});

test.each([
  ["x".repeat(24), "x".repeat(24)],
  [`sp1qabcdefgh${"x".repeat(7)}123456`, "sp1qabcdefgh...123456"],
])("the payment address %s is shown as %s", (address, shown) => {
  expect(shortenPaymentAddress(address)).toBe(shown);
});

test("an address that is too long for a code can still be copied", async () => {
  const logError = vi.spyOn(console, "error").mockReturnValue();
  await draw(<SilentPaymentBadge sp={`sp1${"q".repeat(3000)}`} />);
  await page.getByRole("button", { name: "Silent Payment" }).click();
  await expect.poll(() => logError.mock.calls.length).toBeGreaterThan(0);
  await expect.element(page.getByRole("button", { name: "sp1qqqqqqqqq...qqqqqq" })).toBeVisible();
});

test("two buttons for one person know of each other: nobody is followed twice", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  const follow = vi.fn(() => promise);
  await draw(
    <FollowListContext value={{ followingSet: new Set(), follow, unfollow: async () => {} }}>
      <FollowButton pubkey={ADA} />
      <FollowButton pubkey={ADA} />
    </FollowListContext>,
    { pubkey: BEN, checkLogin: async (action) => action?.() },
  );
  const buttons = page.getByRole("button");
  vi.mocked(mayBeForeign).mockReturnValueOnce(true);
  await buttons.first().click();
  expect(follow).not.toHaveBeenCalled();
  await buttons.first().click();
  await expect.element(buttons.last()).toHaveAttribute("aria-busy", "true");
  expect(follow).toHaveBeenCalledOnce();
  resolve();
  await expect.element(buttons.last()).toHaveAttribute("aria-busy", "false");
});
