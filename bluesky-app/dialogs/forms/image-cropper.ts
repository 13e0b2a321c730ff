import { showToast } from "../../core/page/toasts.ts";
import { Component } from "../../ui/drawing/component.ts";

const SHAPES = ["circle", "square", "rounded-square"] as const;
export type CropShape = (typeof SHAPES)[number];

/** Displayed pixels for one of the picture. */
const MIN_SCALE = 1;
const MAX_SCALE = 5;
const ROUNDED_SQUARE_RADIUS = 8;
const INSET_PX = 20;
const MAX_OUTPUT_PX = 2000;
const KEY_STEP_PX = 10;

const KEY_DIRECTIONS: Record<string, readonly [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}
interface Drag {
  pointerId: number;
  clientX: number;
  clientY: number;
  offsetX: number;
  offsetY: number;
}

const clamp = (value: number, limit: number): number => Math.min(limit, Math.max(-limit, value));

/** Frames a picture: it moves and grows under a window that stays in the middle. All lengths are CSS pixels. */
export class ImageCropper extends Component {
  static observedAttributes = ["src", "aspect-ratio", "shape"];
  readonly #canvas = document.createElement("canvas");
  readonly #slider = document.createElement("input");
  #isInitialised = false;
  #image: HTMLImageElement | null = null;
  #loadCount = 0;
  #scale = MIN_SCALE;
  /** From the middle of the canvas to that of the picture. */
  #offsetX = 0;
  #offsetY = 0;
  /** Of the window, as last drawn */
  #cropWidth = 0;
  #drag: Drag | null = null;

  get aspectRatio(): number {
    return Number.parseFloat(this.getAttribute("aspect-ratio") ?? "") || 1;
  }

  get shape(): CropShape {
    const wanted = this.getAttribute("shape");
    return SHAPES.find((shape) => shape === wanted) ?? "square";
  }

  connectedCallback(): void {
    if (this.#isInitialised || !this.isConnected) return;
    this.#canvas.className = "image-cropper-canvas";
    this.#canvas.tabIndex = 0;
    this.#canvas.role = "application";
    this.#canvas.ariaLabel = "Picture, moved by dragging or with the arrow keys";
    // For a photo a whole hundredth would be a leap: it is shown at a small part of its own size.
    Object.assign(this.#slider, { type: "range", min: "0", max: "100", step: "0.1", value: "0" });
    this.#slider.className = "image-cropper-slider";
    this.#slider.ariaLabel = "Zoom";
    const bar = document.createElement("div");
    bar.className = "image-cropper-slider-container";
    bar.append(this.#slider);
    this.replaceChildren(this.#canvas, bar);
    this._bindEvents();
    new ResizeObserver(() => this.#followSize()).observe(this.#canvas);
    this.#isInitialised = true;
    const src = this.getAttribute("src");
    if (src) void this.#loadOrTell(src);
  }

  attributeChangedCallback(name: string, before: string | null, after: string | null): void {
    if (!this.#isInitialised) return;
    if (name !== "src") this._draw();
    else if (after && after !== before) void this.#loadOrTell(after);
  }

  async #loadOrTell(url: string): Promise<void> {
    try {
      await this.loadImage(url);
    } catch (error) {
      console.error("Could not load image", error);
      showToast("Could not load image", { style: "error" });
    }
  }

  /** Of several loads only the newest counts, whichever ends last. */
  async loadImage(url: string): Promise<void> {
    const load = ++this.#loadCount;
    const image = new Image();
    image.src = url;
    try {
      await image.decode();
    } catch (error) {
      if (load !== this.#loadCount) return;
      throw error;
    }
    if (load !== this.#loadCount) return;
    this.#image = image;
    this._fitInitialScale();
    this._draw();
  }

  _bindEvents(): void {
    const canvas = this.#canvas;
    canvas.addEventListener("pointerdown", (event) => {
      // A second finger, or a button that opens a menu, would make the picture jump.
      if (this.#drag || event.button !== 0) return;
      event.preventDefault();
      const { pointerId, clientX, clientY } = event;
      this.#drag = { pointerId, clientX, clientY, offsetX: this.#offsetX, offsetY: this.#offsetY };
      canvas.setPointerCapture(pointerId);
    });
    canvas.addEventListener("pointermove", (event) => {
      const drag = this.#drag;
      if (event.pointerId !== drag?.pointerId) return;
      this.#moveTo(drag.offsetX + event.clientX - drag.clientX, drag.offsetY + event.clientY - drag.clientY);
    });
    const endDrag = (event: PointerEvent) => {
      if (event.pointerId === this.#drag?.pointerId) this.#drag = null;
    };
    canvas.addEventListener("pointerup", endDrag);
    canvas.addEventListener("pointercancel", endDrag);
    canvas.addEventListener("lostpointercapture", endDrag);
    canvas.addEventListener("keydown", (event) => {
      const direction = KEY_DIRECTIONS[event.key];
      if (!direction) return;
      event.preventDefault();
      this.#moveTo(this.#offsetX + direction[0] * KEY_STEP_PX, this.#offsetY + direction[1] * KEY_STEP_PX);
    });
    this.#slider.addEventListener("input", () => {
      const minScale = this._getMinScale();
      // A tiny picture fills the window only beyond the largest scale; there it has no room to grow.
      const range = Math.max(0, MAX_SCALE - minScale);
      this.#scale = minScale + (Number(this.#slider.value) / 100) * range;
      this._clampOffset();
      this._draw();
    });
  }

  #moveTo(offsetX: number, offsetY: number): void {
    this.#offsetX = offsetX;
    this.#offsetY = offsetY;
    this._clampOffset();
    this._draw();
  }

  /** On a phone that is turned the picture grows or shrinks with its window, which shows the same part of it. */
  #followSize(): void {
    const { width } = this._getCropRect();
    if (width <= 0) return;
    const growth = this.#cropWidth ? width / this.#cropWidth : 1;
    this.#scale *= growth;
    this.#offsetX *= growth;
    this.#offsetY *= growth;
    // The first report comes a moment after the picture, and no finger must lose it for that.
    if (growth !== 1) this.#drag = null;
    this._syncSlider();
    this._draw();
  }

  /** The window: the largest of its ratio that leaves a margin on every side. */
  _getCropRect(): Rect {
    const { width: canvasWidth, height: canvasHeight } = this.#canvas.getBoundingClientRect();
    const availableWidth = canvasWidth - 2 * INSET_PX;
    const availableHeight = canvasHeight - 2 * INSET_PX;
    const { aspectRatio } = this;
    const isWide = availableWidth / availableHeight > aspectRatio;
    const width = isWide ? availableHeight * aspectRatio : availableWidth;
    const height = isWide ? availableHeight : availableWidth / aspectRatio;
    return { x: (canvasWidth - width) / 2, y: (canvasHeight - height) / 2, width, height };
  }

  #getImageRect(image: HTMLImageElement): Rect {
    const { width: canvasWidth, height: canvasHeight } = this.#canvas.getBoundingClientRect();
    const width = image.naturalWidth * this.#scale;
    const height = image.naturalHeight * this.#scale;
    const x = (canvasWidth - width) / 2 + this.#offsetX;
    const y = (canvasHeight - height) / 2 + this.#offsetY;
    return { x, y, width, height };
  }

  /** The smallest scale at which the picture fills the window. */
  _getMinScale(): number {
    if (!this.#image) return MIN_SCALE;
    const { width, height } = this._getCropRect();
    return Math.max(width / this.#image.naturalWidth, height / this.#image.naturalHeight);
  }

  _fitInitialScale(): void {
    this.#scale = this._getMinScale();
    this.#offsetX = 0;
    this.#offsetY = 0;
    this._syncSlider();
  }

  _syncSlider(): void {
    const minScale = this._getMinScale();
    const range = MAX_SCALE - minScale;
    this.#slider.value = String(range > 0 ? Math.round((100 * (this.#scale - minScale)) / range) : 0);
  }

  /** Keeps the window covered. */
  _clampOffset(): void {
    if (!this.#image) return;
    const crop = this._getCropRect();
    const image = this.#getImageRect(this.#image);
    this.#offsetX = clamp(this.#offsetX, Math.max(0, (image.width - crop.width) / 2));
    this.#offsetY = clamp(this.#offsetY, Math.max(0, (image.height - crop.height) / 2));
  }

  _draw(): void {
    const canvas = this.#canvas;
    const context = canvas.getContext("2d");
    const { width, height } = canvas.getBoundingClientRect();
    // Outside the page there is no size to keep.
    if (!context || !width || !height) return;
    const ratio = window.devicePixelRatio || 1;
    canvas.width = width * ratio;
    canvas.height = height * ratio;
    context.scale(ratio, ratio);
    context.fillStyle = "#000000";
    context.fillRect(0, 0, width, height);
    const crop = this._getCropRect();
    this.#cropWidth = crop.width;
    if (!this.#image) return;
    const image = this.#getImageRect(this.#image);
    context.drawImage(this.#image, image.x, image.y, image.width, image.height);

    context.beginPath();
    context.rect(0, 0, width, height);
    this._traceCropPath(context, crop);
    context.fillStyle = "rgb(0 0 0 / 0.6)";
    context.fill("evenodd");
    context.beginPath();
    this._traceCropPath(context, crop);
    context.strokeStyle = "rgb(255 255 255 / 0.8)";
    context.lineWidth = 2;
    context.stroke();
  }

  _traceCropPath(context: CanvasRenderingContext2D, { x, y, width, height }: Rect): void {
    if (this.shape === "circle") {
      const radius = width / 2;
      context.moveTo(x + width, y + height / 2);
      context.arc(x + radius, y + height / 2, radius, 0, 2 * Math.PI);
    } else if (this.shape === "rounded-square") {
      context.roundRect(x, y, width, height, Math.min(ROUNDED_SQUARE_RADIUS, width / 2, height / 2));
    } else context.rect(x, y, width, height);
  }

  /** What lies under the window as the data URL of a PNG, in the picture's own pixels; null without a picture. */
  cropImage(): string | null {
    if (!this.#image) return null;
    const crop = this._getCropRect();
    const image = this.#getImageRect(this.#image);
    const sourceX = (crop.x - image.x) / this.#scale;
    const sourceY = (crop.y - image.y) / this.#scale;
    const sourceWidth = crop.width / this.#scale;
    const sourceHeight = crop.height / this.#scale;
    const factor = Math.min(1, MAX_OUTPUT_PX / sourceWidth, MAX_OUTPUT_PX / sourceHeight);
    const output = document.createElement("canvas");
    output.width = Math.round(sourceWidth * factor);
    output.height = Math.round(sourceHeight * factor);
    const context = output.getContext("2d");
    if (!context) return null;
    context.imageSmoothingEnabled = true;
    context.imageSmoothingQuality = "high";
    context.fillStyle = "#ffffff";
    context.fillRect(0, 0, output.width, output.height);
    context.drawImage(
      this.#image,
      sourceX,
      sourceY,
      sourceWidth,
      sourceHeight,
      0,
      0,
      output.width,
      output.height,
    );
    return output.toDataURL("image/png");
  }
}
ImageCropper.register();
