/**
 * Imports the draft lists on demand, so that their code can load later than its callers.
 */
export const loadDraftLists = async () => (await import("./DraftLists.tsx")).DraftLists;
