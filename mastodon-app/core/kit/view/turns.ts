const waiting: (() => void)[] = [];
let isRunning = false;

function runNext(): void {
  const work = waiting.shift();
  isRunning = waiting.length > 0;
  if (isRunning) requestAnimationFrame(runNext);
  work?.();
}

/**
 * Runs `work` in a frame of its own, after all that asked before. So the page answers while ten columns fill with posts.
 * The returned function cancels it.
 */
export function takeTurn(work: () => void): () => void {
  waiting.push(work);
  if (!isRunning) requestAnimationFrame(runNext);
  isRunning = true;
  return () => {
    const position = waiting.indexOf(work);
    if (position >= 0) waiting.splice(position, 1);
  };
}
