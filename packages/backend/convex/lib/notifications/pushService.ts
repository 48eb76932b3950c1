/**
 * Desktop engines have no push service, so this deployment is one itself: messages to these addresses wait here until the
 * member's program takes them.
 */
export const OWN_PUSH_SERVICE = () => `${process.env.CONVEX_SITE_URL}/push/`;
