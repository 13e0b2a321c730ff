import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { NotificationsSeenAtContext } from "../../providers/contexts/NostrContext.ts";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { PrimaryPageContext, type PrimaryPages } from "../../ui/navigation/PrimaryPageContext.ts";
import { NotificationProvider } from "./NotificationProvider.tsx";
import { notificationTimelineService } from "./service/notificationTimelineService.ts";

const [ME, ANN] = ["a".repeat(64), "b".repeat(64)] as const;

test("what comes while the notifications are out of view is new, also once their page is left", async () => {
  const now = Math.floor(Date.now() / 1000);
  const news = createFakeEvent({ pubkey: ANN, created_at: now + 60, tags: [["p", ME]] });
  const events = [news];
  vi.spyOn(notificationTimelineService, "start").mockResolvedValue();
  vi.spyOn(notificationTimelineService, "getEvents").mockReturnValue(events);
  const { page, wrapper: Providers } = createTestProviders();
  const draw = (pages: Pick<PrimaryPages, "current" | "display">) => (
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <PrimaryPageContext value={{ ...pages, navigate: () => {} }}>
            <NotificationsSeenAtContext value={now}>
              <NotificationProvider>{null}</NotificationProvider>
            </NotificationsSeenAtContext>
          </PrimaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>
  );
  const updateNotificationsSeenAt = vi.fn(async () => {});
  const screen = await render(draw({ current: "notifications", display: true }));
  page.logIn({ pubkey: ME, profileEvent: createFakeEvent({ pubkey: ME }), updateNotificationsSeenAt });
  await expect.poll(() => updateNotificationsSeenAt.mock.calls).toEqual([[false]]);
  expect(document.title).not.toContain("(1)");

  await screen.rerender(draw({ current: "notifications", display: false }));
  await expect.poll(() => document.title).toBe("(1) Corvane");
  await screen.rerender(draw({ current: "home", display: true }));
  expect(document.title).toBe("(1) Corvane");
  expect(updateNotificationsSeenAt.mock.calls).toEqual([[false], [true]]);

  await screen.rerender(draw({ current: "notifications", display: true }));
  await expect.poll(() => document.title).toBe("Corvane");
  const hidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => document.title).toBe("(1) Corvane");
  hidden.mockRestore();
  document.dispatchEvent(new Event("visibilitychange"));
  await expect.poll(() => document.title).toBe("Corvane");
});
