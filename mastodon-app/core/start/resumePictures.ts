/**
 * Safari breaks off the pictures that are on their way when a page is left, and tells nobody: after Back their places stay
 * empty. So they are asked for again.
 */
export function resumePictures(): void {
  let pending: HTMLImageElement[] = [];
  window.addEventListener("pagehide", () => {
    pending = [...document.images].filter(({ complete }) => !complete);
  });
  window.addEventListener("pageshow", () => {
    for (const image of pending) {
      const { src, complete, naturalWidth } = image;
      if (complete && naturalWidth === 0) image.src = src;
    }
    pending = [];
  });
}
