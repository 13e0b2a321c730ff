import { expect, it, vi } from "vitest";
import { parseInert } from "./parseInert.ts";

it("runs nothing that a stranger has written", async () => {
  const attack = vi.fn();
  Object.assign(window, { attack });
  const parsed = parseInert(
    `<p>Hi</p><img src="data:image/png," onerror="attack()"><script>attack()</script><svg onload="attack()"></svg>`,
  );
  // The same picture in the page fails, and says so, later than it would have there.
  const picture = document.createElement("img");
  await new Promise((resolve) => {
    picture.onerror = resolve;
    picture.src = "data:image/png,";
  });
  expect(parsed.querySelector("p")?.textContent).toBe("Hi");
  expect(attack).not.toHaveBeenCalled();
});
