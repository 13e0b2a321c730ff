import { useEffect } from "preact/hooks";
import { afterEach, expect, it, vi } from "vitest";
import { navigate, useLocation } from "../kit/links/router.tsx";
import { clearPage, draw, endPage } from "../kit/testPage.tsx";

const KEY = "pwaLastPath";
const PATH = "/b.example/s/9";

afterEach(() => {
  clearPage();
  localStorage.clear();
  vi.unstubAllGlobals();
});

it("an installed app opens where it was left, also after a short look, but not where it has frozen", async () => {
  vi.stubGlobal("matchMedia", () => ({ matches: true }));
  const { useLastPath } = await import("./useLastPath.ts");
  let shown = "";
  function App() {
    const { pathname } = useLocation();
    useLastPath(true);
    useEffect(() => {
      shown = pathname;
    });
    return null;
  }
  const open = async () => {
    shown = "";
    navigate("/");
    draw(<App />);
    await expect.poll(() => shown).toBe(PATH);
  };
  localStorage.setItem(KEY, JSON.stringify({ path: PATH, lastAccessed: Date.now() }));
  await open();
  endPage();
  await open();
  // A frozen page ends without another word.
  draw(null);
  expect(localStorage.getItem(KEY)).not.toContain(PATH);
});
