/*
 * Checks in a real browser how a bubble with a long text follows the width of its container. The
 * container is set to a narrow, a wide and again a narrow width, and the bubble's width is
 * recorded at each frame until its animations are over. Both the final width and the way there are
 * tested.
 */
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { ShrinkWrapBubble } from "./ShrinkWrapBubble.tsx";
import "../../ui/base.css";
import "./DmMessageBubble.css";

/** Its widths from frame to frame until it has come to rest. */
async function followWidth(element: Element): Promise<number[]> {
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  const widths: number[] = [];
  for (let quietCount = 0; quietCount < 5; quietCount++) {
    await nextFrame();
    widths.push(element.getBoundingClientRect().width);
    // A running animation starts the count again. The loop then raises it to 1, so four more
    // frames without animation must follow before the widths are returned.
    if (element.getAnimations().length > 0) quietCount = 0;
  }
  return widths;
}

test("a long message is as wide as the window lets it, also after a phone was turned", async () => {
  const text = "The ladder stands behind the bakery, and the goat has the key to it. ".repeat(3);
  const { container, getByTestId } = await render(
    <div data-testid="window" style={{ width: 300 }}>
      <div className="dm-message">
        <div className="dm-message-row">
          <ShrinkWrapBubble bubbleClass="dm-bubble" measureDep={text} isPlainText>
            {text}
          </ShrinkWrapBubble>
        </div>
      </div>
    </div>,
  );
  const bubble = container.querySelector(".dm-bubble");
  if (!bubble) throw new Error("There is no bubble");
  const { style } = getByTestId("window").element() as HTMLElement;
  // Each pair is the container's width and what the bubble must exceed. The last step repeats the
  // first, to show that a bubble that has grown also shrinks back.
  for (const [width, least] of [
    [300, 200],
    [700, 650],
    [300, 200],
  ] as const) {
    style.width = `${width}px`;
    const widths = await followWidth(bubble);
    expect(widths.at(-1)).toBeGreaterThan(least);
    expect(widths.at(-1)).toBeLessThanOrEqual(width);
    // Straight there, not to and fro.
    const grows = (widths.at(-1) ?? 0) > (widths[0] ?? 0);
    // The recorded widths must already be in order: 280, 400, 660 passes as growing, while 280,
    // 690, 660 fails because it overshoots. Widths that don't change pass either way.
    expect(widths).toEqual(widths.toSorted((a, b) => (grows ? a - b : b - a)));
  }
});
