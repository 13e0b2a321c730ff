import { afterEach, expect, test } from "vitest";
import { addLaterStyles } from "../../core/loading/laterStyles.ts";
import { takeEarlyAnswer } from "../earlyAnswers.ts";

afterEach(() => document.body.replaceChildren());

/** The browser makes elements with an id members of the window, and plugins and their descriptions choose ids. */
test("an element in the place of what the page's head has left changes nothing", async () => {
  document.body.innerHTML = `<b id="earlyAnswers"></b><b id="laterStyles"></b>`;
  expect(await takeEarlyAnswer("https://pds.example.com/xrpc/a", new Headers())).toBeUndefined();
  void addLaterStyles();
  expect(globalThis.laterStyles).toBeInstanceOf(Promise);
});
