import { html, nothing, render } from "lit-html";
import { cdnImageUrl } from "../../core/dataHelpers.ts";
import { cropIndicatorIconTemplate } from "../../core/icons.ts";
import { getScrollBehavior, isSafari, withModule } from "../../core/utils.ts";
import { Component } from "../drawing/component.ts";
import { Connection } from "../drawing/connection.ts";
import "./lightbox-image-group.ts";
import { getAltText } from "./mediaSizes.ts";

const MIN_ASPECT_RATIO = 2 / 3;
const MAX_ASPECT_RATIO = 3 / 2;
const ITEM_GAP_PX = 8;
const SCROLL_SETTLED_MS = 150;

export interface CarouselImage {
  thumb: string;
  fullsize?: string;
  alt?: string;
  aspectRatio?: { width: number; height: number };
}

function fitRatio({ aspectRatio }: CarouselImage): { ratio: number; isCropped: boolean } {
  const raw = aspectRatio ? aspectRatio.width / aspectRatio.height : 1;
  if (!Number.isFinite(raw) || raw <= 0) return { ratio: 1, isCropped: false };
  const ratio = Math.min(MAX_ASPECT_RATIO, Math.max(MIN_ASPECT_RATIO, raw));
  return { ratio, isCropped: ratio !== raw };
}

/** A strip of images to swipe through; a click opens them full screen. */
export class ImageCarousel extends Component {
  #images: CarouselImage[] = [];
  #currentIndex = 0;
  #isBuilt = false;
  #connection = new Connection();

  get images(): CarouselImage[] {
    return this.#images;
  }
  set images(images: CarouselImage[] | null | undefined) {
    const list = Array.isArray(images) ? images : [];
    // Every redraw around the carousel hands over a new list, mostly of the same pictures.
    const isSameList =
      list.length === this.#images.length &&
      list.every(({ thumb }, index) => thumb === this.#images[index]?.thumb);
    this.#images = list;
    if (!isSameList) this.#currentIndex = 0;
    if (this.#isBuilt) this.#render();
  }

  connectedCallback(): void {
    if (!this.isConnected) return;
    if (!this.#isBuilt) {
      this.#isBuilt = true;
      this.#render();
    }
    const scroller = this.#scroller;
    if (!scroller) return;
    const takeIndexFromScroll = () => this.#setIndex(this.#findIndexAt(scroller));
    if ("onscrollend" in window) {
      this.#connection.listen(scroller, "scrollend", takeIndexFromScroll);
    } else {
      let timer: ReturnType<typeof setTimeout> | undefined;
      this.#connection.listen(scroller, "scroll", () => {
        clearTimeout(timer);
        timer = setTimeout(takeIndexFromScroll, SCROLL_SETTLED_MS);
      });
      this.#connection.add(() => clearTimeout(timer));
    }
    this.#connection.listen(this, "keydown", (event) => this.#onKeyDown(event));
    if (isSafari()) {
      this.#connection.listen(
        scroller,
        "wheel",
        (event) => {
          if (Math.abs(event.deltaX) <= Math.abs(event.deltaY)) return;
          event.preventDefault();
          scroller.scrollLeft += event.deltaX;
          takeIndexFromScroll();
        },
        { passive: false },
      );
    }
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  get #scroller(): HTMLElement | null {
    return this.querySelector<HTMLElement>(".image-carousel-scroller");
  }
  get #slides(): HTMLElement[] {
    return [...this.querySelectorAll<HTMLElement>(".image-carousel-slide")];
  }

  /** Where each slide begins, measured from what is drawn. */
  #measureOffsets(): number[] {
    let offset = 0;
    return this.#slides.map((slide) => {
      const start = offset;
      offset += slide.getBoundingClientRect().width + ITEM_GAP_PX;
      return start;
    });
  }

  #findIndexAt({ scrollLeft, scrollWidth, clientWidth }: HTMLElement): number {
    const offsets = this.#measureOffsets();
    // The last slides may share the end of the strip: the one that was chosen there stays.
    const isAtEnd = scrollLeft >= scrollWidth - clientWidth - 1;
    if (isAtEnd && (offsets[this.#currentIndex] ?? 0) >= scrollLeft) return this.#currentIndex;
    const distances = offsets.map((offset) => Math.abs(offset - scrollLeft));
    return Math.max(0, distances.indexOf(Math.min(...distances)));
  }

  #setIndex(index: number): void {
    if (index === this.#currentIndex) return;
    this.#currentIndex = index;
    this.#render();
  }

  #onKeyDown(event: KeyboardEvent): void {
    if (event.key !== "ArrowRight" && event.key !== "ArrowLeft") return;
    if (!this.contains(document.activeElement)) return;
    event.preventDefault();
    const step = event.key === "ArrowRight" ? 1 : -1;
    const index = Math.min(this.#images.length - 1, Math.max(0, this.#currentIndex + step));
    if (index === this.#currentIndex) return;
    this.#setIndex(index);
    this.#scroller?.scrollTo({ left: this.#measureOffsets()[index] ?? 0, behavior: getScrollBehavior() });
    this.#slides[index]?.focus({ preventScroll: true });
  }

  #openAt(event: Event, index: number): void {
    event.preventDefault();
    event.stopPropagation();
    const images = [...this.querySelectorAll<HTMLImageElement>(".image-carousel-slide img")];
    void withModule(
      () => import("./lightbox-dialog.ts"),
      ({ openLightbox }) => openLightbox(images, index),
    );
  }

  #render(): void {
    const count = this.#images.length;
    render(
      html`<div
        class="image-carousel"
        role="group"
        aria-roledescription="carousel"
        aria-label=${`Image gallery, ${count} images`}
      >
        <div class="image-carousel-scroller">
          ${this.#images.map((image, index) => this.#slideTemplate(image, index, count))}
        </div>
      </div>`,
      this,
    );
  }

  #slideTemplate(image: CarouselImage, index: number, count: number) {
    const { ratio, isCropped } = fitRatio(image);
    const position = index + 1;
    const alt = getAltText(image);
    return html`<button
      type="button"
      class="image-carousel-slide"
      role="group"
      aria-roledescription="slide"
      aria-label=${alt || `Image ${position} of ${count}`}
      tabindex=${index === this.#currentIndex ? "0" : "-1"}
      style=${`aspect-ratio: ${ratio}`}
      data-index=${index}
      @click=${(event: Event) => this.#openAt(event, index)}
    >
      <img
        loading="lazy"
        decoding="async"
        draggable="false"
        src=${cdnImageUrl(image.thumb)}
        data-lightbox-src=${cdnImageUrl(image.fullsize || image.thumb)}
        alt=${alt}
      />
      ${count > 1 ? html`<span class="image-carousel-counter" aria-hidden="true">${position}/${count}</span>` : nothing}
      <span class="image-carousel-badges">
        ${alt ? html`<span class="image-badge">ALT</span>` : nothing}
        ${
          isCropped
            ? html`<span class="image-badge crop-badge" role="img" aria-label="Image cropped"
                >${cropIndicatorIconTemplate()}</span
              >`
            : nothing
        }
      </span>
    </button>`;
  }
}
ImageCarousel.register();
