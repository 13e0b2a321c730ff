/*
 * Steps through three slides by button and then by key, once per writing direction, and checks
 * what is really in view.
 */
import { Direction } from "radix-ui";
import { afterEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { Carousel, CarouselContent, CarouselItem, CarouselNext, CarouselPrevious } from "./Carousel.tsx";
import "../tokens.css";
import "../base.css";

// The attribute sits on the document itself, which outlives the rendered component.
afterEach(() => document.documentElement.removeAttribute("dir"));

test.each([
  ["ltr", "{ArrowRight}"],
  ["rtl", "{ArrowLeft}"],
] as const)("the next slide comes into view, by button and by key (%s)", async (dir, nextKey) => {
  // The styles follow the document's direction, while the carousel reads its own from the Radix
  // provider, so both are set.
  document.documentElement.dir = dir;
  await render(
    <Direction.Provider dir={dir}>
      <Carousel style={{ width: 300 }}>
        <CarouselContent>
          {["First", "Second", "Third"].map((name) => (
            <CarouselItem key={name}>{name}</CarouselItem>
          ))}
        </CarouselContent>
        <CarouselPrevious />
        <CarouselNext />
      </Carousel>
    </Direction.Provider>,
  );
  await userEvent.click(page.getByRole("button", { name: "Next slide" }));
  await expect.element(page.getByText("Second")).toBeInViewport({ ratio: 0.9 });
  // The focus is still on the button just clicked, inside the carousel, so the key press passes
  // through its handler.
  await userEvent.keyboard(nextKey);
  await expect.element(page.getByText("Third")).toBeInViewport({ ratio: 0.9 });
  await expect.element(page.getByRole("button", { name: "Previous slide" })).toBeEnabled();
  await expect.element(page.getByText("First")).not.toBeInViewport();
});
