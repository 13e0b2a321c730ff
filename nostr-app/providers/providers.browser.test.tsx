import { afterEach, expect, test, vi } from "vitest";
import { renderHook } from "vitest-browser-react";
import { clientService, localStorageService } from "../services/singletons.ts";
import { useMediaUploadService } from "./contexts/MediaUploadServiceContext.ts";
import { NostrContext } from "./contexts/NostrContext.ts";
import { ScreenSizeContext, useScreenSize } from "./contexts/ScreenSizeContext.ts";
import { useTranslation } from "./contexts/TranslationContext.ts";
import { useUserPreferences } from "./contexts/UserPreferencesContext.ts";
import { useUserTrust } from "./contexts/UserTrustContext.ts";
import { MediaUploadServiceProvider } from "./MediaUploadServiceProvider.tsx";
import { ScreenSizeProvider } from "./ScreenSizeProvider.tsx";
import { createNostrValue } from "./testProviders.tsx";
import { TranslationProvider } from "./translation/TranslationProvider.tsx";
import { UserTrustProvider } from "./trust/UserTrustProvider.tsx";
import { UserPreferencesProvider } from "./UserPreferencesProvider.tsx";

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const PHONE = "Mozilla/5.0 (Linux; Android 15) Mobile";

test.each([
  { width: 768, screenWidth: 1920, userAgent: "", size: [true, false], resized: [false, false] },
  { width: 769, screenWidth: 1920, userAgent: "", size: [false, false] },
  { width: 1280, screenWidth: 1920, userAgent: "", size: [false, true], resized: [true, false] },
  { width: 900, screenWidth: 400, userAgent: PHONE, size: [true, false] },
  { width: 1300, screenWidth: 800, userAgent: PHONE, size: [false, true], resized: [true, false] },
])(
  "a window of $width px on a screen of $screenWidth px $userAgent",
  async ({ width, screenWidth, userAgent, size, resized = size }) => {
    vi.stubGlobal("innerWidth", width);
    vi.spyOn(screen, "width", "get").mockReturnValue(screenWidth);
    vi.spyOn(screen, "height", "get").mockReturnValue(1000);
    vi.spyOn(navigator, "userAgent", "get").mockReturnValue(userAgent);
    const { result, rerender } = await renderHook(useScreenSize, { wrapper: ScreenSizeProvider });
    const getSize = () => [result.current.isSmallScreen, result.current.isLargeScreen];
    expect(getSize()).toEqual(size);
    vi.stubGlobal("innerWidth", 2000 - width);
    window.dispatchEvent(new Event("resize"));
    await rerender();
    expect(getSize()).toEqual(resized);
  },
);

test("a tablet that was turned while its page was enlarged gets its layout afterwards", async () => {
  const viewport = Object.assign(new EventTarget(), { scale: 2 });
  vi.stubGlobal("visualViewport", viewport);
  vi.stubGlobal("innerWidth", 1100);
  const { result, act } = await renderHook(useScreenSize, { wrapper: ScreenSizeProvider });
  vi.stubGlobal("innerWidth", 700);
  await act(() => void window.dispatchEvent(new Event("resize")));
  expect(result.current.isSmallScreen).toBe(false);
  viewport.scale = 1;
  await act(() => void viewport.dispatchEvent(new Event("resize")));
  expect(result.current.isSmallScreen).toBe(true);
});

async function renderPreferences(isSmallScreen: boolean) {
  return renderHook(useUserPreferences, {
    wrapper: ({ children }) => (
      <ScreenSizeContext value={{ isSmallScreen, isLargeScreen: !isSmallScreen }}>
        <UserPreferencesProvider>{children}</UserPreferencesProvider>
      </ScreenSizeContext>
    ),
  });
}

test("a preference shows at once, is stored, and reaches the relays", async () => {
  const setAllowInsecure = vi.spyOn(clientService, "setAllowInsecure");
  const { result, act } = await renderPreferences(false);
  expect(result.current).toMatchObject({ muteMedia: true, allowInsecureConnection: false });
  await act(() => {
    result.current.updateAllowInsecureConnection(true);
    result.current.updateMuteMedia(false);
  });
  expect(result.current).toMatchObject({ muteMedia: false, allowInsecureConnection: true });
  expect(setAllowInsecure).toHaveBeenCalledWith(true);
  expect(localStorageService.getAllowInsecureConnection()).toBe(true);
  await act(() => result.current.updateAllowInsecureConnection(false));
});

test("a small screen has one column and a page that scrolls as it likes", async () => {
  const { result, act } = await renderPreferences(true);
  await act(() => result.current.updateEnableSingleColumnLayout(false));
  expect(result.current.enableSingleColumnLayout).toBe(true);
  const large = await renderPreferences(false);
  expect(large.result.current.enableSingleColumnLayout).toBe(false);
  const { style } = document.documentElement;
  expect(style.overflowY).toBe("");
  await large.act(() => large.result.current.updateEnableSingleColumnLayout(true));
  expect(style.overflowY).toBe("scroll");
  await large.unmount();
  expect(style.overflowY).toBe("");
});

test("tabs that another window has changed are read again", async () => {
  const { result } = await renderPreferences(false);
  const before = result.current.feedTabs;
  localStorage.setItem("feedTabs", JSON.stringify([{ id: "own", label: "Own" }]));
  window.dispatchEvent(new StorageEvent("storage", { key: "feedTabs", storageArea: localStorage }));
  expect(localStorageService.getFeedTabs()).not.toEqual(before);
  await vi.waitFor(() => expect(result.current.feedTabs).toEqual(localStorageService.getFeedTabs()));
  localStorage.removeItem("feedTabs");
});

test("where files go, who translates and whom one trusts is what another window has chosen last", async () => {
  const me = "e".repeat(64);
  const changeElsewhere = (key: string, value: unknown) => {
    localStorage.setItem(key, JSON.stringify(value));
    window.dispatchEvent(new StorageEvent("storage", { key, storageArea: localStorage }));
  };
  const nostr = createNostrValue({ pubkey: me });
  const { result, act } = await renderHook(
    () => ({ upload: useMediaUploadService(), translation: useTranslation(), trust: useUserTrust() }),
    {
      wrapper: ({ children }) => (
        <NostrContext value={nostr}>
          <TranslationProvider>
            <UserTrustProvider>
              <MediaUploadServiceProvider>{children}</MediaUploadServiceProvider>
            </UserTrustProvider>
          </TranslationProvider>
        </NostrContext>
      ),
    },
  );
  const read = ({ upload, translation, trust } = result.current) => [
    upload.serviceConfig,
    translation.config,
    trust.getMinTrustScore("notifications"),
    trust.minTrustScore,
  ];
  const upload = { type: "nip96", service: "https://files.example" } as const;
  const translator = { service: "libre_translate", server: "https://words.example" } as const;
  await act(() => {
    result.current.upload.updateServiceConfig(upload);
    result.current.translation.updateConfig(translator);
    result.current.trust.updateMinTrustScore("notifications", 60);
  });
  expect(read()).toEqual([upload, translator, 60, 0]);

  changeElsewhere("mediaUploadServiceConfigMap", { [me]: { type: "blossom" } });
  changeElsewhere("translationServiceConfigMap", { [me]: { service: "corvane" } });
  changeElsewhere("minTrustScoreMap", { notifications: 100 });
  changeElsewhere("minTrustScore", 40);
  await vi.waitFor(() => expect(read()).toEqual([{ type: "blossom" }, { service: "corvane" }, 100, 40]));
  localStorage.clear();
});

test("outside its provider a hook says which one is missing", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  await expect(renderHook(useScreenSize)).rejects.toThrow(
    "useScreenSize must be used within a ScreenSizeProvider",
  );
});
