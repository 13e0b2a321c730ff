import "./base.css";
import { afterEach, expect, test } from "vitest";

const root = document.documentElement;
afterEach(() => root.removeAttribute("style"));

const canvas = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });

/** How bright it looks, by the formula for contrasts on the web. */
function readLuminance(name: string): number {
  const probe = document.createElement("span");
  probe.style.color = `var(${name})`;
  document.body.append(probe);
  if (!canvas) throw new Error("No canvas");
  canvas.fillStyle = getComputedStyle(probe).color;
  canvas.fillRect(0, 0, 1, 1);
  probe.remove();
  const [red = 0, green = 0, blue = 0] = [...canvas.getImageData(0, 0, 1, 1).data].map((value) => {
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

test.each([
  "#418af7",
  "#00ff00",
  "#00ffff",
  "#0000ff",
  "#4b00d2",
  "#ff00ff",
  "#ff0000",
  "#ffff00",
  "#000000",
  "#ffffff",
])("links can be read also by whoever chooses %s", (colour) => {
  root.style.setProperty("--highlight-color", colour);
  for (const scheme of ["light", "dark"]) {
    root.style.colorScheme = scheme;
    const [link, paper] = ["--link", "--paper"].map((name) => readLuminance(name) + 0.05) as [number, number];
    expect(Math.max(link, paper) / Math.min(link, paper), scheme).toBeGreaterThan(4.5);
  }
});
