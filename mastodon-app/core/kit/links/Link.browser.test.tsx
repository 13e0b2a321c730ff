import { memo } from "preact/compat";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { clearPage, draw, find } from "../testPage.tsx";
import { Link } from "./Link.tsx";
import { navigate } from "./router.tsx";

const Bar = memo(() => (
  <nav>
    {["/", "/search?q=two words&type=a", "/t/50%", "/t/moss"].map((to) => (
      <Link key={to} to={to}>
        {to}
      </Link>
    ))}
  </nav>
));

beforeEach(() => {
  location.hash = "#/";
  draw(<Bar />);
});

afterEach(clearPage);

it.each([
  ["/t/moss", "/t/moss"],
  ["/search?q=two%20words&type=a", "/search?q=two words&type=a"],
  ["/search?q=two+words&type=a", "/search?q=two words&type=a"],
  ["/t/50%", "/t/50%"],
  ["/t/%E0%A4%A", undefined],
])("at %s the link to %s is active, also in a parent that is drawn once", async (route, active) => {
  location.hash = `#${route}`;
  await expect.poll(() => document.querySelector(".is-active")?.textContent).toBe(active);
});

it("follows a change that the client itself makes", () => {
  act(() => navigate("/t/moss"));
  expect(find(".is-active").textContent).toBe("/t/moss");
});

it("in another link is pressed alone", () => {
  const press = vi.fn();
  draw(
    // biome-ignore lint/a11y/useValidAnchor: stands for a post that is a link
    <a href="#/outer" onClick={press}>
      <Link to="/inner">inner</Link>
    </a>,
  );
  find('a[href="#/inner"]').click();
  expect(press).not.toHaveBeenCalled();
});
