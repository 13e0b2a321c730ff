import { useEffect } from "preact/hooks";
import { act } from "preact/test-utils";
import { afterEach, beforeEach, expect, it } from "vitest";
import { clearPage, draw, find } from "../testPage.tsx";
import {
  matchPath,
  navigate,
  prepareNavigation,
  Routes,
  useLocation,
  useParams,
  useSearchParams,
} from "./router.tsx";

let opened: string[];
let setSearch: ReturnType<typeof useSearchParams>[1];

function Place() {
  const { hashtag, instance = "" } = useParams();
  const [search, change] = useSearchParams();
  setSearch = change;
  useEffect(() => void opened.push("place"), []);
  return <p>{[instance, hashtag, search.get("q")].join("|")}</p>;
}

const ROUTES = { "/:instance?/t/:hashtag": Place, "/": null, "*": () => <p>nothing</p> };
const App = () => <Routes location={useLocation()} routes={ROUTES} />;
const getText = () => document.querySelector("p")?.textContent;

beforeEach(() => {
  opened = [];
  location.hash = "#/";
  draw(<App />);
});

afterEach(clearPage);

it.each([
  ["/:instance?/s/:id", "/s/1", { instance: undefined, id: "1" }],
  ["/:instance?/s/:id", "/one.example/s/1/", { instance: "one.example", id: "1" }],
  ["/:instance?/s/:id", "/one.example/t/1", null],
  ["/t/:hashtag", "/t/a%2Fb%2525", { hashtag: "a/b%25" }],
  ["/t/:hashtag", "/t/50%", { hashtag: "50%" }],
  ["/", "/", {}],
  ["/", "/s/1", null],
])("%s reads %s", (pattern, path, params) => expect(matchPath(pattern, path)).toEqual(params));

it("follows anchors, the client and Back; a page with another name stays the same page", async () => {
  expect(getText()).toBeUndefined();
  location.hash = "#/t/moss?q=two words";
  await expect.poll(getText).toBe("|moss|two words");
  act(() => navigate("/one.example/t/caf%C3%A9"));
  expect(getText()).toBe("one.example|café|");
  act(() => navigate("/x"));
  expect(getText()).toBe("nothing");
  history.back();
  await expect.poll(getText).toBe("one.example|café|");
  history.back();
  await expect.poll(getText).toBe("|moss|two words");
  expect(opened).toEqual(["place", "place"]);
});

it("a query put in place of another one is no step of its own", async () => {
  act(() => navigate("/t/moss"));
  act(() => setSearch({ q: "a&b" }));
  expect(location.hash).toBe("#/t/moss?q=a%26b");
  act(() => setSearch(new URLSearchParams({ q: "é" }), { replace: true }));
  expect(find("p").textContent).toBe("|moss|é");
  history.back();
  await expect.poll(getText).toBe("|moss|");
});

it("what a server had to say first opens only where the reader still is", () => {
  act(() => navigate("/t/moss"));
  const openFound = prepareNavigation();
  act(() => navigate("/t/fern"));
  act(() => openFound("/x"));
  expect(getText()).toBe("|fern|");
  act(() => navigate("/t/moss"));
  act(() => openFound("/x"));
  expect(getText()).toBe("nothing");
});
