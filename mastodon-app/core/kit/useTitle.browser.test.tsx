import { act } from "preact/test-utils";
import { afterEach, expect, it } from "vitest";
import { states } from "../state/states.ts";
import { clearPage, draw } from "./testPage.tsx";
import { useTitle } from "./useTitle.ts";

afterEach(clearPage);

const Page = ({ title, route }: { title?: string; route?: string | string[] }) => {
  useTitle(title, route);
  return null;
};

it.each([
  ["/s/5", "Post", "/:instance?/s/:id", "Post / Mirelo"],
  ["/a.example/s/5", "Post", "/:instance?/s/:id", "Post / Mirelo"],
  ["/a.example/s/5", "Post", "/s/:id", "before"],
  ["/b", "Bookmarks", ["/f", "/b"], "Bookmarks / Mirelo"],
  ["/", undefined, "/", "Mirelo"],
  ["/", "Lost", undefined, "before"],
])("at %s a page called %j for %j names the window %j", (location, title, route, expected) => {
  document.title = "before";
  states.currentLocation = location;
  draw(<Page title={title} route={route} />);
  expect(document.title).toBe(expected);
});

it("names the window when its route comes back, and leaves it alone on others", async () => {
  states.currentLocation = "/elsewhere";
  document.title = "Elsewhere";
  draw(<Page title="Home" route="/" />);
  expect(document.title).toBe("Elsewhere");
  act(() => {
    states.currentLocation = "/";
  });
  await expect.poll(() => document.title).toBe("Home / Mirelo");
});
