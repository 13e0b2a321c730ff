/**
 * Safari breaks off the pictures that are on their way when a page is left, and tells nobody: after Back their places stay
 * empty. So they are asked for again.
 */
export function resumePictures(): void {
  window.addEventListener("pageshow", ({ persisted }) => {
    if (!persisted) return;
    for (const image of document.images) {
      const { src, complete, naturalWidth } = image;
      if (src && complete && naturalWidth === 0) image.src = src;
    }
  });
}
