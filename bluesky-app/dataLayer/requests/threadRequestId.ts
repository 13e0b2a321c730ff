/**
 * One URI gives one id, whatever depth is asked for.
 */
export const getThreadRequestId = (uri: string) => `loadPostThread-${uri}`;
