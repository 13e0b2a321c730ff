import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../../styles/base.css";
import "../../styles/lightbox.css";
import "../../styles/post.css";
import { ImageLoader } from "../../core/utils.ts";
import { ImageCarousel } from "./image-carousel.ts";
import type { LightboxDialog } from "./lightbox-dialog.ts";
import "./lightbox-image-group.ts";
import "../disclosures/moderation-warning.ts";

const place = document.createElement("div");
const onPostClick = vi.fn();
place.addEventListener("click", onPostClick);

/** A picture of its own size; the hash tells two apart that look alike. */
const makePicture = (width: number, height: number, name = "") =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="teal"/></svg>`,
  )}#${name}`;
const makeImages = (count: number, aspectRatio = { width: 1, height: 1 }) =>
  Array.from({ length: count }, (_, index) => ({
    thumb: makePicture(100, 100, `small-${index}`),
    fullsize: makePicture(200, 200, `large-${index}`),
    alt: `Picture ${index + 1}`,
    aspectRatio,
  }));

function addCarousel(images: ImageCarousel["images"]): ImageCarousel {
  const carousel = new ImageCarousel();
  carousel.images = images;
  place.append(carousel);
  return carousel;
}
const getSlides = () => [...place.querySelectorAll<HTMLElement>(".image-carousel-slide")];
const getActiveSlide = () => getSlides().findIndex(({ tabIndex }) => tabIndex === 0);
const getDialog = () => document.querySelector<HTMLDialogElement>("dialog.lightbox");
const getShown = () => document.querySelector<HTMLImageElement>(".lightbox-image");
const press = (...keys: string[]) => userEvent.keyboard(keys.map((key) => `{${key}}`).join(""));
const isClosed = () => vi.waitFor(() => expect(document.querySelector("lightbox-dialog")).toBeNull());

beforeEach(async () => {
  await page.viewport(1280, 800);
  place.style.width = "520px";
  document.body.append(place);
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  document.body.replaceChildren();
  place.replaceChildren();
  vi.restoreAllMocks();
  onPostClick.mockReset();
});

describe("a strip of pictures", () => {
  test("shows odd shapes cut, and says so", () => {
    const shapes: [number, number, number, boolean][] = [
      [3, 1, 1.5, true],
      [1, 3, 0.67, true],
      [1, 1, 1, false],
      [0, 1, 1, false],
    ];
    addCarousel(
      shapes.map(([width, height], index) => ({ thumb: `#${index}`, aspectRatio: { width, height } })),
    );
    const seen = getSlides().map((slide) => {
      const { width, height } = slide.getBoundingClientRect();
      return [Number((width / height).toFixed(2)), slide.querySelector(".crop-badge") !== null];
    });
    expect(seen).toEqual(shapes.map(([, , ratio, isCropped]) => [ratio, isCropped]));
    expect(getSlides()[1]?.ariaLabel).toBe("Image 2 of 4");
  });

  test("is walked by arrow keys one by one, also where the strip cannot scroll on", async () => {
    // The last two slides are in view together, so that the last can never stand at the start.
    addCarousel(makeImages(4, { width: 2, height: 3 }));
    const scroller = place.querySelector<HTMLElement>(".image-carousel-scroller");
    getSlides()[0]?.focus();
    const seen: number[] = [];
    for (const key of ["ArrowRight", "ArrowRight", "ArrowRight", "ArrowRight", "ArrowLeft", "ArrowLeft"]) {
      const before = scroller?.scrollLeft;
      await press(key);
      // Motion, if there is any, has to end before the next key.
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, 1000);
        requestAnimationFrame(() =>
          requestAnimationFrame(() => {
            if (scroller?.scrollLeft !== before) {
              scroller?.addEventListener("scrollend", () => resolve(), { once: true });
              return;
            }
            clearTimeout(timer);
            resolve();
          }),
        );
      });
      expect(document.activeElement).toBe(getSlides()[getActiveSlide()]);
      seen.push(getActiveSlide());
    }
    expect(seen).toEqual([1, 2, 3, 3, 2, 1]);
  });

  test("keeps its place when the same pictures are handed over again", async () => {
    const carousel = addCarousel(makeImages(3));
    getSlides()[0]?.focus();
    await press("ArrowRight");
    carousel.images = makeImages(3);
    expect(getActiveSlide()).toBe(1);
    carousel.images = makeImages(2);
    expect(getActiveSlide()).toBe(0);
  });

  test("works inside a warning, which has moved it, and after it was taken out and put back", async () => {
    const warning = document.createElement("moderation-warning");
    warning.setAttribute("label", "Covered");
    const carousel = new ImageCarousel();
    carousel.images = makeImages(3);
    warning.append(carousel);
    place.append(warning);
    warning.remove();
    place.append(warning);
    await userEvent.click(page.getByRole("button", { name: "Covered" }));
    getSlides()[0]?.focus();
    await press("ArrowRight");
    expect(getActiveSlide()).toBe(1);
  });
});

describe("full screen", () => {
  const open = async (index: number) => {
    getSlides()[index]?.click();
    await vi.waitFor(() => expect(getShown()).not.toBeNull());
  };

  test("begins at the picture that was clicked and ends at the first and last", async () => {
    addCarousel(makeImages(3));
    await open(2);
    expect(onPostClick).not.toHaveBeenCalled();
    expect(getShown()?.alt).toBe("Picture 3");
    await press("ArrowRight");
    expect(getShown()?.alt).toBe("Picture 3");
    await press("ArrowLeft", "ArrowLeft", "ArrowLeft");
    expect(getShown()?.alt).toBe("Picture 1");
    expect(document.querySelector(".lightbox-alt-text")?.textContent).toBe("Picture 1");
    await press("Escape");
    await isClosed();
  });

  test("shows the small picture until the large one is there, at the same size", async () => {
    const arrival = Promise.withResolvers<void>();
    const load = vi.spyOn(ImageLoader.prototype, "load").mockReturnValue(arrival.promise);
    addCarousel(makeImages(1));
    await vi.waitFor(() => expect(place.querySelector("img")?.complete).toBe(true));
    await open(0);
    expect(getShown()?.src).toContain("#small-0");
    expect(document.querySelector(".lightbox-next")).toBeNull();
    const { width } = getShown()?.getBoundingClientRect() ?? {};
    load.mockRestore();
    arrival.resolve();
    await vi.waitFor(() => expect(getShown()?.src).toContain("#large-0"));
    expect(getShown()?.getBoundingClientRect().width).toBe(width);
    await userEvent.click(getDialog() as Element, { position: { x: 5, y: 400 } });
    await isClosed();
  });

  test("a large picture that arrives after the end draws nothing, one that fails is not asked for again", async () => {
    const requests: HTMLImageElement[] = [];
    vi.stubGlobal(
      "Image",
      class {
        constructor() {
          const image = document.createElement("img");
          Object.defineProperty(image, "src", { value: "", writable: true });
          requests.push(image);
          // biome-ignore lint/correctness/noConstructorReturn: stands in for the platform's own class
          return image;
        }
      },
    );
    addCarousel(makeImages(2));
    await open(0);
    expect(requests).toHaveLength(1);
    requests[0]?.onerror?.("");
    await press("ArrowRight", "ArrowLeft");
    expect(requests).toHaveLength(2);
    expect(getShown()?.src).toContain("#small-0");
    const lightbox = document.querySelector<LightboxDialog>("lightbox-dialog");
    void lightbox?.close();
    await isClosed();
    requests[1]?.onload?.(new Event("load"));
    expect(lightbox?.querySelector("dialog")).toBeNull();
    vi.unstubAllGlobals();
  });

  test("a portrait opens round and without a text, by keyboard too, and gives the focus back", async () => {
    place.innerHTML = `<lightbox-image-group hide-alt-text="true" image-shape="circle"
      ><img alt="Ida's picture" width="40" height="40" src="${makePicture(40, 40)}"
    /></lightbox-image-group>`;
    await press("Tab", "Enter");
    await vi.waitFor(() => expect(getShown()?.classList).toContain("circle"));
    expect(document.querySelector(".lightbox-alt-text")).toBeNull();
    await press("Escape");
    await isClosed();
    expect(document.activeElement).toBe(place.querySelector("img"));
    expect(onPostClick).not.toHaveBeenCalled();
  });

  test("the next picture is not zoomed", async () => {
    addCarousel(makeImages(2));
    await open(0);
    await userEvent.dblClick(getShown() as Element);
    expect(getShown()?.style.transform).toContain("scale(2.5)");
    await press("ArrowRight");
    expect(getShown()?.style.transform).toContain("scale(1)");
  });
});
