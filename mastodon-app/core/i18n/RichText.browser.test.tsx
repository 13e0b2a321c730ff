/*
 * Draws `RichText` and `t` into an element outside the page and compares the resulting markup. The
 * path under test runs from the message, through its plural cases and tags, to the values that are
 * put in last. Each test's tree is unmounted afterwards, so that no component of it is redrawn by
 * a later change of language.
 */
import { type ComponentChildren, render } from "preact";
import { memo } from "preact/compat";
import { act } from "preact/test-utils";
import { afterEach, expect, it, vi } from "vitest";
import { catalogRuntime } from "./catalogRuntime.ts";
import { RichText } from "./RichText.tsx";
import { t } from "./t.ts";

const root = document.createElement("div");

afterEach(() => {
  render(null, root);
  vi.restoreAllMocks();
});

function draw(children: ComponentChildren): string {
  // `act` carries out pending redraws before it returns, so the markup read next is up to date.
  act(() => render(children, root));
  return root.innerHTML;
}

it("puts elements in place of tags and of values", () => {
  // The number 1200 goes into the message as it is and picks the `other` case. "1.2K" has a dot
  // and is put in only after the tags are read. Value 0 and component 0 don't clash, since they
  // are looked up apart.
  expect(
    draw(
      <RichText
        text="{count, plural, =1 {{account} followed you.} other {<0><1>{0}</1> people</0> followed you.<2/>}}"
        values={{ 0: "1.2K", count: 1200, account: <i>Ann</i> }}
        components={[<b class="all" />, <span />, <br />]}
      />,
    ),
  ).toBe('<b class="all"><span>1.2K</span> people</b> followed you.<br>');
  expect(
    draw(
      <RichText
        text="<link><icon/> Collection</link> by <name/>"
        components={{ link: <a href="/c" />, icon: <i>*</i>, name: [<b>A</b>, "nn"] }}
      />,
    ),
  ).toBe('<a href="/c"><i>*</i> Collection</a> by <b>A</b>nn');
});

it("never takes what somebody has typed for a tag", () => {
  // Holds a closing tag, tags that have elements, and an escape sequence; each would change the
  // markup if the query were read as part of the message.
  const query = "</0><0>x<1/>\\x3c1/>";
  draw(<RichText text="No <0>{query}</0> here" values={{ query }} components={[<b />, <hr />]} />);
  expect(root.textContent).toBe(`No ${query} here`);
  expect(root.innerHTML).toMatch(/^No <b>[^<]*<\/b> here$/);
});

it("keeps the words of a tag that has no element, or one that can't hold them", () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  // A `br` can't hold words, and `constructor` must not be found as an inherited property. Each
  // logs one error.
  expect(
    draw(<RichText text="one <0>two</0> <constructor>three</constructor>" components={[<br />]} />),
  ).toBe("one two three");
  expect(error).toHaveBeenCalledTimes(2);
});

it("draws every text again when the language changes, also where nothing else has changed", () => {
  // Neither component has props that change, so `memo` would keep the old text unless the label
  // itself is redrawn.
  const Label = memo(() => <p>{t("Search")}</p>);
  const Page = memo(() => (
    <section>
      <Label />
    </section>
  ));
  catalogRuntime.activate("en");
  expect(draw(<Page />)).toBe("<section><p>Search</p></section>");
  const messages = { A1taO8: ["Suchen"] };
  act(() => catalogRuntime.loadAndActivate({ locale: "de-DE", messages }));
  expect(root.textContent).toBe("Suchen");
  act(() => catalogRuntime.activate("en"));
  expect(root.textContent).toBe("Search");
});
