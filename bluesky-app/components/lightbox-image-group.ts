import { Component, getChildrenFragment } from "./component.ts";
import { openLightbox } from "./lightbox-dialog.ts";

/** Opens all images inside it full screen, at the one that was clicked. */
export class LightboxImageGroup extends Component {
  #isBuilt = false;

  connectedCallback(): void {
    if (this.#isBuilt || !this.isConnected) return;
    this.#isBuilt = true;
    const children = getChildrenFragment(this);
    for (const image of children.querySelectorAll("img")) {
      image.addEventListener("click", (event) => {
        event.preventDefault();
        event.stopPropagation();
        this.#open(image);
      });
    }
    this.append(children);
  }

  #open(clicked: HTMLImageElement): void {
    const images = [...this.querySelectorAll("img")];
    openLightbox(images, Math.max(0, images.indexOf(clicked)), {
      hideAltText: this.getAttribute("hide-alt-text") === "true",
      imageShape: this.getAttribute("image-shape"),
    });
  }
}
LightboxImageGroup.register();
