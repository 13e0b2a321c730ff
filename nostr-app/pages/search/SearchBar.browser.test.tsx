import "../../ui/tokens.css";
import "../../ui/base.css";
import { nsecEncode } from "nostr-tools/nip19";
import { generateSecretKey, getPublicKey } from "nostr-tools/pure";
import { type ComponentProps, useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createBareProfile, type Profile } from "../../services/events/profile.ts";
import { dulmereService } from "../../services/singletons.ts";
import { SecondaryPageContext } from "../../ui/navigation/SecondaryPageContext.ts";
import { PrimaryTitlebar } from "../../ui/navigation/Titlebar.tsx";
import { modalManager } from "../../ui/overlays/modalManager.ts";
import { SearchBar } from "./SearchBar.tsx";

afterEach(() => vi.restoreAllMocks());

const box = page.getByRole("combobox");
const option = (name: string | RegExp) => page.getByRole("option", { name });
const getSelected = () =>
  page
    .getByRole("option")
    .all()
    .flatMap((row) => (row.element().ariaSelected === "true" ? [row.element().textContent] : []));

function Page(props: Pick<ComponentProps<typeof SearchBar>, "onSearch" | "onSaveHistory">) {
  const [input, setInput] = useState("");
  return (
    <PrimaryTitlebar>
      <SearchBar input={input} setInput={setInput} {...props} />
    </PrimaryTitlebar>
  );
}

async function draw() {
  const push = vi.fn<(url: string) => void>();
  const onSearch = vi.fn();
  const onSaveHistory = vi.fn();
  /** Answers the search for people, whenever the test wants. */
  let answer: (people: Profile[]) => void = () => {};
  const searchUsers = vi.spyOn(dulmereService, "searchUsers").mockImplementation(
    () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  );
  const { wrapper: Providers } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>
        <Providers>
          <SecondaryPageContext value={{ push, pop: () => {} }}>
            <Page onSearch={onSearch} onSaveHistory={onSaveHistory} />
          </SecondaryPageContext>
        </Providers>
      </UserPreferencesProvider>
    </ScreenSizeProvider>,
  );
  await userEvent.click(box);
  return { push, onSearch, onSaveHistory, searchUsers, answer: (people: Profile[]) => answer(people) };
}

test("a private key is neither searched for nor kept", async () => {
  const { push, onSearch, onSaveHistory, searchUsers } = await draw();
  await userEvent.fill(box, nsecEncode(generateSecretKey()));
  await new Promise((resolve) => setTimeout(resolve, 700));
  await userEvent.keyboard("{Enter}");
  expect([push, onSearch, onSaveHistory, searchUsers].flatMap((call) => vi.mocked(call).mock.calls)).toEqual(
    [],
  );
});

test("the choice stays with its entry when people are found, and Enter opens that one", async () => {
  const { push, onSearch, onSaveHistory, searchUsers, answer } = await draw();
  await userEvent.fill(box, "lan ");
  await userEvent.keyboard("{ArrowUp}");
  expect(getSelected()).toEqual([expect.stringContaining("View discussions")]);
  await userEvent.keyboard("{ArrowDown}");
  await vi.waitFor(() => expect(searchUsers).toHaveBeenCalledExactlyOnceWith("lan", 5));
  answer([1, 2, 3, 4, 5].map(() => createBareProfile(getPublicKey(generateSecretKey()))));
  await expect.element(option("Show more...")).toBeVisible();
  expect(getSelected()).toEqual([expect.stringContaining("#lan")]);
  await userEvent.keyboard("{Enter}");
  expect(onSearch).toHaveBeenCalledExactlyOnceWith({ type: "hashtag", search: "lan", input: "#lan" });
  expect(onSaveHistory).toHaveBeenCalledExactlyOnceWith("lan ");
  expect(push).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(document.body);
});

test("the Enter that confirms a word of an input method searches for nothing", async () => {
  const { onSearch } = await draw();
  await userEvent.fill(box, "とう");
  const press = new KeyboardEvent("keydown", { key: "Enter", isComposing: true, bubbles: true });
  box.element().dispatchEvent(press);
  expect(onSearch).not.toHaveBeenCalled();
  await userEvent.keyboard("{Enter}");
  expect(onSearch).toHaveBeenCalledOnce();
});

test("Back closes the list and leaves the text; the next letter opens it again", async () => {
  const { onSearch } = await draw();
  await userEvent.fill(box, "a");
  await expect.element(option(/Search for notes/)).toBeVisible();
  expect(modalManager.pop()).toBe(true);
  await expect.element(option(/Search for notes/)).not.toBeInTheDocument();
  expect(document.activeElement).toBe(box.element());
  await userEvent.keyboard("b");
  await expect.element(option(/ab.*Search for notes/)).toBeVisible();
  await userEvent.click(page.getByRole("button", { name: "Clear" }));
  expect(onSearch).toHaveBeenCalledExactlyOnceWith(null);
  await expect.poll(() => modalManager.modals.length).toBe(0);
});
