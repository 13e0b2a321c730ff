const measurings: (() => () => void)[] = [];

function measureAll(): void {
  const writings = measurings.splice(0).map((measure) => measure());
  for (const write of writings) write();
}

/**
 * Reads a size right after the next frame, when the page has been laid out in any case, and then writes what follows from it.
 * All reads come before all writes, so that it isn't laid out anew for each element.
 */
export function measureTogether<Size>(read: () => Size, write: (size: Size) => void): void {
  const measure = () => {
    const size = read();
    return () => write(size);
  };
  if (measurings.push(measure) === 1) requestAnimationFrame(() => setTimeout(measureAll));
}
