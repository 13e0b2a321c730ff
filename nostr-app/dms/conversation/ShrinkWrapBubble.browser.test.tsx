import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { ShrinkWrapBubble } from "./ShrinkWrapBubble.tsx";
import "../../ui/base.css";
import "./DmMessageBubble.css";

/** It grows and shrinks by and by. */
async function rest(element: Element): Promise<void> {
  const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
  do {
    await Promise.all(element.getAnimations({ subtree: true }).map(({ finished }) => finished));
    await nextFrame();
    await nextFrame();
  } while (element.getAnimations({ subtree: true }).length > 0);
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
  const measure = () => container.querySelector(".dm-bubble")?.getBoundingClientRect().width;
  const { style } = getByTestId("window").element() as HTMLElement;
  for (const [width, least] of [
    [300, 200],
    [700, 650],
    [300, 200],
  ] as const) {
    style.width = `${width}px`;
    await expect.poll(measure).toBeGreaterThan(least);
    await expect.poll(measure).toBeLessThanOrEqual(width);
    await rest(container);
  }
});
