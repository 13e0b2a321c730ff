/** Whether the platform has a sheet that hands addresses to other apps. */
export const canShareAddress = (url: string): boolean => Boolean(navigator.canShare?.({ url }));

/** Rejects when sharing doesn't work; closing the platform's sheet is no failure. */
export async function shareAddress(url: string): Promise<void> {
  try {
    await navigator.share({ url });
  } catch (error) {
    if (!(error instanceof DOMException && error.name === "AbortError")) throw error;
  }
}
