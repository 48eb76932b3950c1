interface InspectorRoute {
  path: RegExp;
  /** Name of the search parameter that holds what the inspector shows. */
  selectionKey: string;
}

const loanPage = (page: string) => new RegExp(String.raw`^/loans/[^/]+/${page}/?$`);

export const inspectorRoutes: readonly InspectorRoute[] = [
  { path: /^\/calls\/?$/, selectionKey: "callId" },
  { path: /^\/meetings(\/past)?\/?$/, selectionKey: "meetingId" },
  { path: loanPage("assets"), selectionKey: "assetId" },
  { path: loanPage("liabilities"), selectionKey: "debtId" },
  { path: loanPage("real-estate"), selectionKey: "propertyId" },
  { path: loanPage("findings"), selectionKey: "findingId" },
  { path: loanPage("closing-costs"), selectionKey: "costsSummary" },
];

/** The screens whose list selects what the inspector shows. */
export const getInspectorRoute = (pathname: string): InspectorRoute | undefined =>
  inspectorRoutes.find(({ path }) => path.test(pathname));
