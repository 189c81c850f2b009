export type Route = '/' | '/login' | '/logout' | '/ready' | '/call' | '/conference' | '/preview';

/** Why the route changes: it is logged, and some reasons decide what is tidied up on the way. */
export type RouteChangeReason = string;

export const isCallRoute = (route: Route | null): boolean => route === '/call' || route === '/conference';
