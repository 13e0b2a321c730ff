import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ContentPolicyContext, useContentPolicy } from "../../providers/contexts/ContentPolicyContext.ts";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { createBareProfile } from "../../services/events/profile.ts";
import { clientService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { Reposters } from "./Reposters.tsx";

const NAMES: Record<string, string> = { a: "Ada", b: "Bo", c: "Cleo", d: "Dan" };

function WithoutPictures({ children }: { children: ReactNode }) {
  const policy = useContentPolicy();
  return (
    <ContentPolicyContext value={{ ...policy, autoLoadProfilePicture: false }}>
      {children}
    </ContentPolicyContext>
  );
}

test("whoever has switched profile pictures off reads who the others are that have reposted", async () => {
  vi.spyOn(clientService, "fetchProfile").mockImplementation(async (pubkey) => ({
    ...createBareProfile(pubkey),
    username: NAMES[pubkey.charAt(0)] ?? "",
    created_at: 1,
  }));
  const { wrapper } = createTestProviders();
  const reposters = Object.keys(NAMES).map((letter) => letter.repeat(64));
  await render(
    <SecondaryPageContext value={{ push: () => {}, pop: () => {} }}>
      <WithoutPictures>
        <Reposters reposters={reposters} />
      </WithoutPictures>
    </SecondaryPageContext>,
    { wrapper },
  );
  await page.getByRole("button", { name: "and 2 others" }).click();
  const others = page.getByRole("dialog");
  await expect.element(others.getByRole("link", { name: "Cleo" })).toBeVisible();
  await expect.element(others.getByRole("link", { name: "Dan" })).toBeVisible();
});
