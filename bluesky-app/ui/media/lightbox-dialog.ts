import { html, nothing, render } from "lit-html";
import { chevronLeftIconTemplate, chevronRightIconTemplate, closeIconTemplate } from "../../core/icons.ts";
import { closeWithAnimation, isBackdropClick } from "../../core/page/dialogHelpers.ts";
import { type ScrollLockLease, scrollLocks } from "../../core/page/scrollLocks.ts";
import { classnames, ImageLoader } from "../../core/utils.ts";
import { Component } from "../drawing/component.ts";
import { enablePinchZoom } from "./zoomHelpers.ts";

/** How much larger than the page's picture a full-size one is shown at most. */
const MAX_ENLARGEMENT = 2;

/** Sizes the picture by the one that is there already, so that nothing jumps when the large one replaces it. */
function getSizeStyle({ naturalWidth, naturalHeight }: HTMLImageElement): string {
  if (naturalWidth === 0 || naturalHeight === 0) return "";
  return `--ratio: ${naturalWidth / naturalHeight}; --width: ${naturalWidth * MAX_ENLARGEMENT}px`;
}

/** Shows images full screen, one at a time: the small picture at once, the large one as soon as it has loaded. */
export class LightboxDialog extends Component {
  images: HTMLImageElement[] = [];
  currentIndex = 0;
  scrollLock: ScrollLockLease | null = null;
  #isOpen = false;
  #loader = new ImageLoader();
  #zoom: ReturnType<typeof enablePinchZoom> | null = null;
  readonly #onKeyDown = (event: KeyboardEvent) => {
    if (event.key === "ArrowLeft") this.navigate(-1);
    if (event.key === "ArrowRight") this.navigate(1);
  };

  connectedCallback(): void {
    if (this.isConnected) this.dataset.dialogWrapper = "";
  }

  disconnectedCallback(): void {
    this.#stop();
  }

  open(): void {
    this.#isOpen = true;
    document.addEventListener("keydown", this.#onKeyDown);
    this.#render();
    const dialog = this.querySelector("dialog");
    const image = this.querySelector("img");
    if (!dialog || !image) return;
    dialog.showModal();
    dialog.focus();
    this.scrollLock ??= scrollLocks.acquire({ target: this });
    this.#zoom = enablePinchZoom(image, { container: dialog });
  }

  async close(): Promise<void> {
    const dialog = this.querySelector("dialog");
    if (dialog) await closeWithAnimation(dialog);
  }

  navigate(steps: number): void {
    const index = this.currentIndex + steps;
    if (index < 0 || index >= this.images.length) return;
    this.currentIndex = index;
    this.#zoom?.reset({ animate: false });
    this.#render();
  }

  #stop(): void {
    this.scrollLock?.release();
    this.scrollLock = null;
    this.#zoom?.cleanup();
    this.#zoom = null;
    document.removeEventListener("keydown", this.#onKeyDown);
    this.#isOpen = false;
    this.#loader.abort();
  }

  #onClosed(): void {
    this.#stop();
    this.#render();
    this.dispatchEvent(new Event("close"));
  }

  /** The large picture when it is there; until then the one that the page already shows. */
  #getSource(image: HTMLImageElement): string {
    const thumbnail = image.currentSrc || image.src;
    const fullSize = image.dataset.lightboxSrc;
    if (!fullSize || fullSize === image.src || fullSize === thumbnail) return thumbnail;
    if (this.#loader.isLoaded(fullSize)) return fullSize;
    if (!this.#loader.hasFailed(fullSize)) {
      this.#loader.load(fullSize).then(
        () => {
          if (this.#isOpen) this.#render();
        },
        () => {
          // The small picture stays.
        },
      );
    }
    return thumbnail;
  }

  #step(event: Event, steps: number): void {
    event.stopPropagation();
    this.navigate(steps);
  }

  #render(): void {
    const image = this.images[this.currentIndex];
    if (!this.#isOpen || !image) {
      render(nothing, this);
      return;
    }
    const hasSeveral = this.images.length > 1;
    const { alt } = image;
    const isAltTextShown = alt !== "" && this.getAttribute("hide-alt-text") !== "true";
    render(
      html`<dialog
        class="lightbox"
        tabindex="-1"
        aria-label=${alt || "Image"}
        style=${getSizeStyle(image)}
        @click=${(event: MouseEvent) => {
          if (isBackdropClick(event)) void this.close();
        }}
        @cancel=${(event: Event) => {
          event.preventDefault();
          void this.close();
        }}
        @close=${() => this.#onClosed()}
      >
        <button
          type="button"
          class="lightbox-close"
          aria-label="Close"
          @click=${(event: Event) => {
            event.stopPropagation();
            void this.close();
          }}
        >${closeIconTemplate()}</button>
        ${
          hasSeveral
            ? html`<button
                type="button"
                class="lightbox-previous"
                aria-label="Previous image"
                ?disabled=${this.currentIndex === 0}
                @click=${(event: Event) => this.#step(event, -1)}
              >${chevronLeftIconTemplate()}</button>`
            : nothing
        }
        <img
          class=${classnames("lightbox-image", { circle: this.getAttribute("image-shape") === "circle" })}
          src=${this.#getSource(image)}
          alt=${alt}
          draggable="false"
        />
        ${
          hasSeveral
            ? html`<button
                type="button"
                class="lightbox-next"
                aria-label="Next image"
                ?disabled=${this.currentIndex === this.images.length - 1}
                @click=${(event: Event) => this.#step(event, 1)}
              >${chevronRightIconTemplate()}</button>`
            : nothing
        }
        ${isAltTextShown ? html`<p class="lightbox-alt-text" dir="auto">${alt}</p>` : nothing}
      </dialog>`,
      this,
    );
  }
}
LightboxDialog.register();

/** Opens the viewer over the page; it leaves the document once it has closed. */
export function openLightbox(
  images: HTMLImageElement[],
  currentIndex: number,
  { hideAltText = false, imageShape = null }: { hideAltText?: boolean; imageShape?: string | null } = {},
): void {
  const lightbox = new LightboxDialog();
  lightbox.images = images;
  lightbox.currentIndex = currentIndex;
  if (hideAltText) lightbox.setAttribute("hide-alt-text", "true");
  if (imageShape) lightbox.setAttribute("image-shape", imageShape);
  lightbox.addEventListener("close", () => lightbox.remove());
  document.body.append(lightbox);
  lightbox.open();
}
