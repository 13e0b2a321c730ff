/** The rich-text kit is large, and few visits need it. */
export const loadComposerBody = async () => (await import("./ComposerBody.tsx")).ComposerBody;
