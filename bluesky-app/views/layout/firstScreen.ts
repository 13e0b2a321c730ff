const LOOK_AGAIN_MS = 50;
const PATIENCE_MS = 5000;
const FRAME_PATIENCE_MS = 500;

/** Whether the window shows something to read, or says that there is nothing. */
function isFirstScreenThere(): boolean {
  const page = document.querySelector(".page-visible");
  if (!page?.childElementCount) return false;
  // What stands in a tab that isn't open has no box.
  const boxes = [...page.querySelectorAll(".skeleton")].flatMap((placeholder) => [
    ...placeholder.getClientRects(),
  ]);
  return boxes.every(({ top }) => top > window.innerHeight);
}

/** Ends after the browser has painted what stands in the page; a page that nobody sees isn't painted. */
async function waitForPaint(): Promise<void> {
  await new Promise((done) => {
    requestAnimationFrame(done);
    setTimeout(done, FRAME_PATIENCE_MS);
  });
  await new Promise((done) => setTimeout(done));
}

/** Ends once the first screen can be read: what isn't needed for that must not hold it up on a slow line. */
export async function waitForFirstScreen(): Promise<void> {
  const latestMs = performance.now() + PATIENCE_MS;
  while (!isFirstScreenThere() && performance.now() < latestMs) {
    await new Promise((done) => setTimeout(done, LOOK_AGAIN_MS));
  }
  await waitForPaint();
}
