import { useState } from "preact/hooks";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { navigate, useLocation } from "../links/router.tsx";
import { clearPage, draw } from "../testPage.tsx";
import { CloseRequests } from "./useCloseWatcher.ts";

const known = Object.getOwnPropertyDescriptor(window, "CloseWatcher");
const isActive = vi.spyOn(navigator.userActivation, "isActive", "get");
let open = (_: string[]) => {};
let isStubborn = false;

/** Shows its address, and names of what lies over it. */
function Page() {
  const { pathname, search } = useLocation();
  const [layers, setLayers] = useState<string[]>([]);
  open = setLayers;
  return (
    <p>
      {`${pathname}${search} ${layers.join()}`}
      {layers.map((name) => (
        <CloseRequests
          key={name}
          onRequest={() => isStubborn || setLayers(layers.filter((one) => one !== name))}
        />
      ))}
    </p>
  );
}
const shown = () => document.querySelector("p")?.textContent?.trim();
const expectShown = (text: string) => expect.poll(shown).toBe(text);
const isHeld = (level = 1) => expect.poll(() => history.state?.layers?.level).toBe(level);
async function back(): Promise<void> {
  const isDone = new Promise((resolve) => addEventListener("popstate", resolve, { once: true }));
  history.back();
  await isDone;
}

beforeEach(async () => {
  // Safari has none.
  Reflect.deleteProperty(window, "CloseWatcher");
  isActive.mockReturnValue(true);
  location.hash = "#/start";
  draw(<Page />);
  navigate("/a");
  await expectShown("/a");
});
afterEach(() => {
  isStubborn = false;
  clearPage();
  if (known) Object.defineProperty(window, "CloseWatcher", known);
});

it("Back closes what lies over the page, the topmost first, and leaves the page only then", async () => {
  open(["sheet", "menu"]);
  await isHeld(2);
  const addEntry = vi.spyOn(History.prototype, "pushState");
  onTestFinished(() => addEntry.mockRestore());
  await back();
  await expectShown("/a sheet");
  await isHeld();
  await back();
  await expectShown("/a");
  // From entries that come without a press Safari goes back past the page.
  expect(addEntry).not.toHaveBeenCalled();
  await back();
  await expectShown("/start");
});

it("Back takes one press also after layers that were closed in another way, and after links in them", async () => {
  for (let count = 0; count < 2; count++) {
    open(["sheet"]);
    await isHeld();
    open([]);
    await expectShown("/a");
  }
  navigate("/a?q=tern", { replace: true });
  await expectShown("/a?q=tern");
  open(["menu"]);
  await back();
  await expectShown("/a?q=tern");
  open(["sheet"]);
  await isHeld();
  open([]);
  navigate("/b");
  await expectShown("/b");
  await back();
  await expectShown("/a?q=tern");
  await back();
  await expectShown("/start");
});

it("what holds something unsaved stays, however often Back is pressed", async () => {
  isStubborn = true;
  open(["composer"]);
  for (let count = 0; count < 3; count++) {
    await isHeld();
    await back();
  }
  await isHeld();
  await expectShown("/a composer");
});

it("what has opened by itself gets an entry of use with the next press", async () => {
  isActive.mockReturnValue(false);
  open(["drafts"]);
  await expectShown("/a drafts");
  expect(history.state?.layers).toBeUndefined();
  isActive.mockReturnValue(true);
  document.querySelector("p")?.click();
  await isHeld();
  await back();
  await expectShown("/a");
});

it("on the first page of a visit Back closes what lies over it also where the browser asks layers to close", async () => {
  if (known) Object.defineProperty(window, "CloseWatcher", known);
  const entries = vi.spyOn(navigation, "entries").mockReturnValue([]);
  onTestFinished(() => entries.mockRestore());
  open(["composer"]);
  await isHeld();
  entries.mockRestore();
  await back();
  await expectShown("/a");
  await back();
  await expectShown("/start");
});

it("what lies over something else takes a step back of its own, on any page", async () => {
  if (known) Object.defineProperty(window, "CloseWatcher", known);
  open(["composer", "emoji"]);
  await isHeld(2);
  for (const rest of ["/a composer", "/a", "/start"]) {
    await back();
    await expectShown(rest);
  }
});
