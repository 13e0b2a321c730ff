import { withModule } from "../../core/utils.ts";
import { Component, getChildrenFragment } from "../drawing/component.ts";

/** Opens all images inside it full screen, at the one that was clicked. */
export class LightboxImageGroup extends Component {
  #isBuilt = false;

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    const children = getChildrenFragment(this);
    const images = [...children.querySelectorAll("img")];
    for (const [index, image] of images.entries()) {
      const open = (event: Event) => {
        event.preventDefault();
        event.stopPropagation();
        this.#open(image);
      };
      image.addEventListener("click", open);
      image.addEventListener("keydown", (event) => {
        if (event.key === "Enter" || event.key === " ") open(event);
      });
      image.tabIndex = 0;
      image.setAttribute("role", "button");
      if (!image.alt) image.setAttribute("aria-label", `Image ${index + 1} of ${images.length}`);
    }
    this.append(children);
  }

  #open(clicked: HTMLImageElement): void {
    const images = [...this.querySelectorAll("img")];
    const options = {
      hideAltText: this.getAttribute("hide-alt-text") === "true",
      imageShape: this.getAttribute("image-shape"),
    };
    void withModule(
      () => import("./lightbox-dialog.ts"),
      ({ openLightbox }) => openLightbox(images, Math.max(0, images.indexOf(clicked)), options),
    );
  }
}
LightboxImageGroup.register();
