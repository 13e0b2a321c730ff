function splitScopes(scope: string): string[] {
  return scope.split(/\s+/).filter(Boolean);
}

/** The required scopes that are neither granted nor optional. */
export function getMissingScopes(grantedScope: string, requiredScope: string, optionalScope = ""): string[] {
  const dispensable = new Set([...splitScopes(grantedScope), ...splitScopes(optionalScope)]);
  return splitScopes(requiredScope).filter((scope) => !dispensable.has(scope));
}

/** A grant may narrow a scope with parameters, such as "rpc:app.bsky.feed.getFeed?aud=*". */
export function isScopeGranted(grantedScope: string, scope: string): boolean {
  return splitScopes(grantedScope).some((granted) => granted === scope || granted.startsWith(`${scope}?`));
}
