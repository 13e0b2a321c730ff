import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { localStorageService } from "../../services/singletons.ts";
import { PageActiveContext } from "../../ui/navigation/PageActiveContext.ts";
import { RecentSearches } from "./RecentSearches.tsx";

test("what is searched for beside them stands there at once, and on a page above when that has gone", async () => {
  onTestFinished(localStorageService.clearSearchHistory);
  const draw = (isActive: boolean) => (
    <PageActiveContext value={isActive}>
      <RecentSearches onSelect={() => {}} />
    </PageActiveContext>
  );
  const { rerender } = await render(draw(true));
  localStorageService.addSearchHistory("compasses");
  await expect.element(page.getByRole("button", { name: "compasses", exact: true })).toBeVisible();
  await rerender(draw(false));
  localStorageService.addSearchHistory("weathervanes");
  await rerender(draw(true));
  await expect.element(page.getByRole("button", { name: "weathervanes", exact: true })).toBeVisible();
  await page.getByRole("button", { name: "Remove: weathervanes" }).click();
  await expect.element(page.getByText("weathervanes")).not.toBeInTheDocument();
});
