/*
 * Renders the kind filter and the trust score filter in a browser, presses their buttons by name
 * and checks what is stored and what the callbacks were told. The kind filter works with the real
 * storage service through `useKindFilter`, while the trust score filter gets its values from a
 * mocked provider. Stored kinds outlive a test, so they are put back after each one.
 */
import "../../ui/tokens.css";
import "../../ui/base.css";
import type { ReactNode } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { DEFAULT_SHOW_KINDS } from "../../services/constants/kinds.ts";
import { localStorageService } from "../../services/singletons.ts";
import { KindFilter } from "./KindFilter.tsx";
import { TrustScoreFilter } from "./TrustScoreFilter.tsx";
import { useKindFilter } from "./useKindFilter.ts";

afterEach(() => {
  localStorageService.setShowKinds([...DEFAULT_SHOW_KINDS]);
  localStorageService.clearShowKindsForFeed("feed");
});

/**
 * Without `exact`, a name would also match buttons that merely contain it.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

/**
 * The hook listens for changes, so what "Apply" stores comes back as `showKinds` when the filter
 * is opened again.
 */
function StoredFilter({ onChange }: { onChange: (kinds: number[]) => void }) {
  const { getShowKinds } = useKindFilter();
  return <KindFilter feedId="feed" showKinds={getShowKinds("feed")} onShowKindsChange={onChange} />;
}

test("a feed keeps its own kinds until they become those of all feeds", async () => {
  const onChange = vi.fn();
  await render(<StoredFilter onChange={onChange} />, { wrapper: ScreenSizeProvider });
  await press("Filter");
  await press("Clear All");
  await expect.element(page.getByRole("button", { name: "Apply" })).toBeDisabled();
  await press("Posts kind 1, 1111");
  await press("Polls kind 1068");
  await press("Apply");
  // The groups were pressed in the order 1, 1111, 1068, yet the result is sorted.
  expect(localStorageService.getShowKindsForFeed("feed")).toEqual([1, 1068, 1111]);
  expect(localStorageService.getShowKinds()).toHaveLength(DEFAULT_SHOW_KINDS.length);
  expect(onChange).toHaveBeenLastCalledWith([1, 1068, 1111]);

  await press("Filter");
  await page.getByRole("checkbox").click();
  await press("Apply");
  expect(localStorageService.getShowKinds()).toEqual([1, 1068, 1111]);
  expect(localStorageService.getShowKindsMap()).toEqual({});
  // The second "Apply" changes where the kinds are stored, not which ones this feed shows, so the
  // callback isn't called again.
  expect(onChange).toHaveBeenCalledTimes(1);
});

test("of several trust scores in a row the last one is saved", async () => {
  const updateMinTrustScore = vi.fn();
  const { wrapper: Providers } = createTestProviders({ getMinTrustScore: () => 0, updateMinTrustScore });
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ScreenSizeProvider>
      <Providers>{children}</Providers>
    </ScreenSizeProvider>
  );
  await render(<TrustScoreFilter filterId="dm" />, { wrapper });
  await press("Trust score filter");
  for (const level of ["Low", "High", "WoT"]) await press(level);
  await vi.waitFor(() => expect(updateMinTrustScore).toHaveBeenLastCalledWith("dm", 100));
});
