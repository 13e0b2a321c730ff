import "../../../styles/base.css";
import { useRef, useState } from "preact/hooks";
import { afterEach, beforeAll, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enhanceNodes } from "../../content/enhance/enhanceNodes.ts";
import { parseSafely } from "../../content/sanitizeHTML.ts";
import { clearPage, draw } from "../testPage.tsx";
import { MathBlock } from "./MathBlock.tsx";

// The first press would wait for it.
beforeAll(() => import("./renderMath.ts"));

afterEach(clearPage);

function Post({ html }: { html: string }) {
  const ref = useRef<HTMLDivElement>(null);
  const [drawing, setDrawing] = useState(0);
  return (
    <>
      <div key={drawing} ref={ref} id="post" dangerouslySetInnerHTML={{ __html: html }} />
      <MathBlock content={html} contentRef={ref} onRevert={() => setDrawing((count) => count + 1)} />
    </>
  );
}

const post = () => document.querySelector("#post");

it("draws formulas, also those that were broken into lines, and gives the text back", async () => {
  const html = "<p>Take \\(x^2\\) and<br>\\[<br>\\frac{a}{b}<br>\\] or \\(\\nonsense{\\).</p>";
  draw(<Post html={html} />);
  await userEvent.click(page.getByRole("button", { name: "Format math" }));
  await expect.poll(() => post()?.querySelectorAll("math").length).toBe(2);
  expect(post()?.querySelector(".math-display annotation")?.textContent?.trim()).toBe("\\frac{a}{b}");
  expect(post()?.textContent).toContain("\\(\\nonsense{\\)");
  await userEvent.click(page.getByRole("button", { name: "Show markup" }));
  await expect.poll(() => post()?.innerHTML).toBe(html);
});

it("draws every formula of a long post", async () => {
  const html = `<p>${"So \\( a + b = c \\) ".repeat(100)}</p>`;
  draw(<Post html={html} />);
  post()?.replaceChildren(enhanceNodes(parseSafely(html), html, []));
  await userEvent.click(page.getByRole("button", { name: "Format math" }));
  await expect.poll(() => post()?.querySelectorAll("math").length).toBe(100);
});

it.each([
  "\\(\\href{javascript:alert(1)}{x}\\)",
  "\\(\\includegraphics{https://evil.example/x.png}\\)",
  "\\(\\def\\a{\\a\\a}\\a\\)",
])("draws nothing for %s and says so", async (source) => {
  draw(<Post html={`<p>${source}</p>`} />);
  await userEvent.click(page.getByRole("button", { name: "Format math" }));
  await expect.element(page.getByText("Unable to format math")).toBeVisible();
  expect(post()?.textContent).toBe(source);
  expect(post()?.querySelector("a, img")).toBeNull();
});

it("offers nothing where there are no formulas", () => {
  draw(<Post html={"<p>$x$ costs [5]</p>"} />);
  expect(page.getByRole("button").query()).toBeNull();
});
