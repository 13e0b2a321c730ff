import "../../../styles/base.css";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { page, userEvent } from "vitest/browser";

import { Link } from "../links/Link.tsx";
import { useLocation } from "../links/router.tsx";
import { useLocationChange } from "../links/useLocationChange.ts";
import { AccountBlock } from "../people/AccountBlock.tsx";
import { clearPage, draw, endPage, find } from "../testPage.tsx";
import { ModalSheet } from "./ModalSheet.tsx";
import { Sheet } from "./Sheet.tsx";
import { isSheetOpen } from "./sheetStack.ts";
import { useCloseWatcher } from "./useCloseWatcher.ts";
import { useKeptTexts } from "./useKeptTexts.ts";

beforeEach(() => {
  document.head.insertAdjacentHTML(
    "beforeend",
    `<meta data-theme-setting="manual" data-theme-light-color="#fff" data-theme-dark-color="#242526" name="theme-color" content="#fff">
     <meta data-theme-setting="auto" media="(prefers-color-scheme: light)" data-content="#fff" content="#fff">`,
  );
  document.documentElement.className = "is-light";
  document.body.innerHTML = `
    <main class="deck-container" tabindex="-1"><button id="behind">Behind</button></main>
    <nav data-behind-sheets><button>Bar</button></nav>
    <div id="modal-container"></div>`;
});

afterEach(() => {
  clearPage();
  for (const meta of document.querySelectorAll("meta[data-theme-setting]")) meta.remove();
  document.documentElement.className = "";
});

const Box = ({ id }: { id: string }) => (
  <div id={id} tabIndex={-1} style={{ width: 300, height: 200, background: "var(--paper)" }}>
    <button type="button">{id}</button>
    <input />
  </div>
);

const focusedText = () => document.activeElement?.textContent;

async function findReachable(): Promise<Set<string | null | undefined>> {
  const reached = new Set<string | null | undefined>();
  for (let press = 0; press < 8; press++) {
    await userEvent.tab();
    reached.add(focusedText());
  }
  return reached;
}

describe("sheets in sheets", () => {
  it("closes the upper one first, and keeps the page out of reach until the last has gone", async () => {
    const close = { lower: vi.fn(), upper: vi.fn() };
    const drawSheets = (isUpperOpen: boolean) =>
      draw(
        <>
          <ModalSheet onClose={close.lower}>
            <Box id="lower" />
          </ModalSheet>
          {isUpperOpen && (
            <ModalSheet onClose={close.upper}>
              <Box id="upper" />
            </ModalSheet>
          )}
        </>,
      );
    drawSheets(false);
    drawSheets(true);
    await expect.poll(() => document.activeElement?.id).toBe("upper");
    expect([...(await findReachable())]).not.toContain("lower");

    await userEvent.keyboard("{Escape}");
    expect([close.upper.mock.calls.length, close.lower.mock.calls.length]).toEqual([1, 0]);
    drawSheets(false);
    const reached = await findReachable();
    expect(reached).toContain("lower");
    expect(reached).not.toContain("Behind");
    expect(reached).not.toContain("Bar");

    await userEvent.keyboard("{Escape}");
    expect(close.lower).toHaveBeenCalledOnce();
    draw(null);
    expect(document.querySelector("[inert]")).toBeNull();
  });

  it("gives the keyboard back to what opened it, or to the page when that is gone", async () => {
    const drawSheets = (...ids: string[]) =>
      draw(
        ids.map((id) => (
          <ModalSheet key={id}>
            <Box id={id} />
          </ModalSheet>
        )),
      );
    find("#behind").focus();
    drawSheets("lower");
    await expect.poll(() => document.activeElement?.id).toBe("lower");
    find("#lower button").focus();
    drawSheets("lower", "upper");
    await expect.poll(() => document.activeElement?.id).toBe("upper");
    drawSheets("lower");
    await expect.poll(focusedText).toBe("lower");
    expect(document.activeElement).toBe(find("#lower button"));
    drawSheets("lower", "upper");
    await expect.poll(() => document.activeElement?.id).toBe("upper");
    drawSheets();
    await expect.poll(focusedText).toBe("Behind");

    drawSheets("lower");
    await expect.poll(() => document.activeElement?.id).toBe("lower");
    find("#behind").remove();
    drawSheets();
    await expect.poll(() => document.activeElement).toBe(find(".deck-container"));
  });

  it("doesn't hear the key that opened it for as long as that is held", () => {
    draw(
      <ModalSheet>
        <Box id="box" />
      </ModalSheet>,
    );
    const isHeard = (repeat: boolean) =>
      find("#box input").dispatchEvent(
        new KeyboardEvent("keydown", { key: "r", repeat, bubbles: true, cancelable: true }),
      );
    expect([isHeard(true), isHeard(false), isHeard(true)]).toEqual([false, true, true]);
  });

  it("has the keyboard, also when nothing in it asks for it", async () => {
    draw(
      <ModalSheet>
        <p>A picture</p>
      </ModalSheet>,
    );
    await expect.poll(focusedText).toBe("A picture");
  });

  it("covers a column that comes while it is open", async () => {
    draw(
      <ModalSheet>
        <Box id="box" />
      </ModalSheet>,
    );
    const column = Object.assign(document.createElement("section"), { className: "deck-container" });
    document.body.append(column);
    await expect.poll(() => column.inert).toBe(true);
    draw(null);
    expect(column.inert).toBe(false);
  });
});

describe("what closes a sheet", () => {
  const close = vi.fn();
  const click = vi.fn();

  beforeEach(() => {
    vi.clearAllMocks();
    draw(
      <ModalSheet onClose={close} onClick={click}>
        <Box id="box" />
      </ModalSheet>,
    );
  });

  it("a press beside the content, not one on it, nor a selection that ends beside it", async () => {
    await userEvent.click(find("#box button"));
    expect([click.mock.calls.length, close.mock.calls.length]).toEqual([1, 0]);
    await userEvent.dragAndDrop(find("#box input"), find(".modal-sheet"), {
      targetPosition: { x: 5, y: 5 },
    });
    expect(close).not.toHaveBeenCalled();
    await userEvent.click(find(".modal-sheet"), { position: { x: 5, y: 5 } });
    expect(close).toHaveBeenCalledOnce();
  });

  it("nothing but its own buttons while something typed is in it", async () => {
    const field = find("#box input");
    await userEvent.fill(field, "half a sentence");
    await userEvent.keyboard("{Escape}");
    await userEvent.click(find(".modal-sheet"), { position: { x: 5, y: 5 } });
    expect(close).not.toHaveBeenCalled();
    await userEvent.clear(field);
    await userEvent.keyboard("{Escape}");
    expect(close).toHaveBeenCalledOnce();
  });
});

it("a sheet that goes with its page stays while something is typed in a sheet over it", async () => {
  location.hash = "#/a";
  const close = vi.fn();
  function Person({ isNoteOpen }: { isNoteOpen: boolean }) {
    useLocationChange(close);
    return <ModalSheet>{isNoteOpen && <Box id="note" />}</ModalSheet>;
  }
  for (const isNoteOpen of [false, true]) {
    draw(
      <ModalSheet>
        <Person isNoteOpen={isNoteOpen} />
      </ModalSheet>,
    );
  }
  const field = find("#note input");
  await userEvent.fill(field, "half a sentence");
  const go = (hash: string) =>
    act(async () => {
      location.hash = hash;
      await new Promise((resolve) => addEventListener("hashchange", resolve, { once: true }));
    });
  await go("#/b");
  expect(close).not.toHaveBeenCalled();
  await userEvent.clear(field);
  await go("#/c");
  expect(close).toHaveBeenCalledOnce();
});

it("a sheet that goes with its page doesn't cover the results of another search", async () => {
  location.hash = "#/search?q=ann&type=accounts";
  const close = vi.fn();
  function Person() {
    useLocationChange(close);
    return null;
  }
  draw(<Person />);
  for (const [hash, count] of [
    ["#/search?q=ann", 0],
    ["#/search?q=from%3Aann", 1],
  ] as const) {
    location.hash = hash;
    await new Promise((resolve) => addEventListener("hashchange", () => setTimeout(resolve), { once: true }));
    await expect.poll(() => close.mock.calls.length).toBe(count);
  }
});

it("a sheet that goes with its page doesn't cover that one when it is asked for again", async () => {
  location.hash = "#/one.example/a/1?replies=1";
  const close = vi.fn();
  const account = { id: "1", acct: "ann", username: "ann", url: "https://one.example/@ann" };
  function Person() {
    useLocationChange(close);
    return (
      <>
        <Link to="/one.example/a/1">4 posts</Link>
        <Link to="/one.example/a/1" onClick={(event) => event.preventDefault()}>
          More
        </Link>
        <AccountBlock account={account} instance="one.example" internal />
      </>
    );
  }
  draw(<Person />);
  await page.getByRole("link", { name: "More" }).click();
  expect(close).not.toHaveBeenCalled();
  await page.getByRole("link", { name: "4 posts" }).click();
  expect(close).toHaveBeenCalledTimes(1);
  await page.getByRole("link", { name: "ann" }).click();
  expect(close).toHaveBeenCalledTimes(2);
});

it.each([false, true])(
  "finds what was typed in it when a phone has ended the page, until it is closed; installed: %s",
  async (isInstalled) => {
    if (isInstalled) vi.stubGlobal("matchMedia", () => ({ matches: true }));
    onTestFinished(() => void vi.unstubAllGlobals());
    function Note() {
      const form = useKeptTexts("note");
      return (
        <form ref={form} id="note">
          <input type="text" name="note" defaultValue="Old" />
        </form>
      );
    }
    const open = () =>
      draw(
        <ModalSheet>
          <Note />
        </ModalSheet>,
      );
    const getText = () => find<HTMLInputElement>("#note input").value;
    open();
    await userEvent.fill(find("#note input"), "New");
    endPage();
    if (isInstalled) sessionStorage.clear();
    open();
    expect(getText()).toBe("New");
    await userEvent.clear(find("#note input"));
    endPage();
    open();
    expect(getText()).toBe("");
    draw(null);
    open();
    expect(getText()).toBe("Old");
  },
);

it("finds what was typed in it when Back has left the page around it, until it is closed", async () => {
  function Note() {
    const form = useKeptTexts("note");
    return (
      <form ref={form} id="note">
        <input type="text" name="note" />
      </form>
    );
  }
  let isOpen = true;
  const Page = () =>
    useLocation().pathname === "/b" && isOpen ? (
      <ModalSheet>
        <Note />
      </ModalSheet>
    ) : null;
  const readText = () => document.querySelector<HTMLInputElement>("#note input")?.value;
  for (const hash of ["#/a", "#/b"]) location.hash = hash;
  draw(<Page />);
  await userEvent.fill(find("#note input"), "New");
  history.back();
  await expect.poll(readText).toBeUndefined();
  history.forward();
  await expect.poll(readText).toBe("New");
  for (isOpen of [false, true]) draw(<Page />);
  expect(readText()).toBe("");
});

it("keeps what is typed in it also for a page that ends without being hidden first", async () => {
  function Note() {
    const form = useKeptTexts("note");
    return (
      <form ref={form} id="note">
        <input type="text" name="note" />
      </form>
    );
  }
  draw(
    <ModalSheet>
      <Note />
    </ModalSheet>,
  );
  await userEvent.fill(find("#note input"), "New");
  await expect.poll(() => Object.values(sessionStorage).join()).toContain("New");
});

it("finds with the words what was chosen around them, also after a second end of the page, and else what is new", async () => {
  function Form({ place }: { place: string }) {
    const form = useKeptTexts("people");
    return (
      <form ref={form} id="people">
        <input type="text" name="title" defaultValue="Old" />
        <input type="text" name="place" defaultValue={place} />
        <input type="checkbox" name="for" value="home" defaultChecked />
        <input type="checkbox" name="for" value="lists" />
        <input type="radio" name="who" value="all" defaultChecked />
        <input type="radio" name="who" value="few" />
        <select name="until">
          <option>Never</option>
          <option>Monday</option>
        </select>
      </form>
    );
  }
  const open = (place: string) =>
    draw(
      <ModalSheet>
        <Form place={place} />
      </ModalSheet>,
    );
  const read = () => [...new FormData(find<HTMLFormElement>("#people")).values()].join(" ");
  open("Ghent");
  await userEvent.fill(find("[name=title]"), "New");
  for (const box of ["home", "lists", "few"]) await userEvent.click(find(`[value=${box}]`));
  await userEvent.selectOptions(find("select"), "Monday");
  // Phones end a page more than once.
  for (const place of ["Ghent", "Bruges"]) {
    endPage();
    open(place);
    expect(read()).toBe(`New ${place} lists few Monday`);
  }
  draw(null);
  open("Bruges");
  expect(read()).toBe("Old Bruges home all Never");
});

describe("a sheet that asks before it closes", () => {
  const ask = vi.fn();

  function Composer() {
    useCloseWatcher(ask);
    return <Box id="composer" />;
  }

  const drawComposer = (isMinimized: boolean) =>
    draw(
      <ModalSheet minimized={isMinimized}>
        <Composer />
      </ModalSheet>,
    );

  beforeEach(() => ask.mockClear());

  it("asks again after a no", async () => {
    drawComposer(false);
    await userEvent.keyboard("{Escape}");
    await userEvent.keyboard("{Escape}");
    expect(ask).toHaveBeenCalledTimes(2);
  });

  it("gives the page back while it is minimised, and isn't asked then", async () => {
    drawComposer(false);
    expect(isSheetOpen()).toBe(true);
    drawComposer(true);
    expect(isSheetOpen()).toBe(false);
    expect(document.activeElement).toBe(find(".deck-container"));
    await userEvent.click(find("#behind"));
    await userEvent.keyboard("{Escape}");
    expect(ask).not.toHaveBeenCalled();
    drawComposer(false);
    expect(find(".deck-container").inert).toBe(true);
    await userEvent.keyboard("{Escape}");
    expect(ask).toHaveBeenCalledOnce();
    draw(null);
    await expect.poll(() => document.activeElement).toBe(find("#behind"));
  });
});

it("can be left while its text is being saved, but only once that takes long", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const drawSheet = (isSaving: boolean) =>
    draw(<Sheet title="Report" isSaving={isSaving} onClose={() => {}} />);
  const canBeLeft = () => document.querySelector(".sheet-close") !== null;
  await act(async () => drawSheet(true));
  expect(canBeLeft()).toBe(false);
  await act(async () => void vi.advanceTimersByTime(10_000));
  expect(canBeLeft()).toBe(true);
  await act(async () => drawSheet(false));
  await act(async () => drawSheet(true));
  expect(canBeLeft()).toBe(false);
});

it("tints the browser's bars, and leaves them in the colour of the theme chosen meanwhile", async () => {
  const bar = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]');
  draw(
    <ModalSheet>
      <Box id="settings" />
    </ModalSheet>,
  );
  expect(bar?.content).toBe("rgb(139, 146, 142)");
  document.documentElement.className = "is-dark";
  if (bar) bar.content = "#242526";
  await expect.poll(() => bar?.content).toBe("rgb(12, 13, 13)");
  draw(null);
  expect(bar?.content).toBe("#242526");
  expect(document.documentElement.style.getPropertyValue("--meta-theme-color")).toBe("");
});

it("whose content can't be drawn says so, can be closed and tries again", async () => {
  vi.spyOn(console, "error").mockReturnValue(undefined);
  const close = vi.fn();
  let isBroken = true;
  const Fragile = () => {
    if (isBroken) throw new Error("a name without letters");
    return <Box id="whole" />;
  };
  draw(
    <>
      <p id="beside">The page</p>
      <ModalSheet onClose={close}>
        <Fragile />
      </ModalSheet>
    </>,
  );
  expect(find("#beside").textContent).toBe("The page");
  await userEvent.click(find(".sheet-close"));
  expect(close).toHaveBeenCalledTimes(1);
  isBroken = false;
  await userEvent.click(find(".sheet-body button"));
  expect(find("#whole")).toBeTruthy();
});

it("ends above an on-screen keyboard that covers the page", async () => {
  const view = Object.assign(new EventTarget(), { height: innerHeight, offsetTop: 0, scale: 1 });
  vi.stubGlobal("visualViewport", view);
  draw(
    <ModalSheet>
      <section id="sheet" style={{ height: "100%" }} />
    </ModalSheet>,
  );
  const getEnd = () => find("#sheet").getBoundingClientRect().bottom;
  view.height -= 300;
  view.dispatchEvent(new Event("resize"));
  // It rises as it opens.
  await expect.poll(getEnd).toBe(innerHeight - 300);
  view.scale = 2;
  view.dispatchEvent(new Event("resize"));
  expect(getEnd()).toBeGreaterThan(innerHeight - 100);
  vi.unstubAllGlobals();
});
