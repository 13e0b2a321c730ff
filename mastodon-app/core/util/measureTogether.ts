const measurings: (() => () => void)[] = [];

function measureAll(): void {
  const writings = measurings.splice(0).map((measure) => measure());
  for (const write of writings) write();
}

/**
 * Reads a size in the next frame and then writes what follows from it. All reads of a frame come before all writes, so that the
 * page is laid out once and not anew for each element.
 */
export function measureTogether<Size>(read: () => Size, write: (size: Size) => void): void {
  const measure = () => {
    const size = read();
    return () => write(size);
  };
  if (measurings.push(measure) === 1) requestAnimationFrame(measureAll);
}
