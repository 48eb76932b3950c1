import { api } from "@velto/backend/convex/_generated/api";
import type { Doc } from "@velto/backend/convex/_generated/dataModel";
import { states } from "@velto/definitions/us-states";
import { useSave } from "@/lib/data/use-save";

export type Agreement = Doc<"brokerCompensations">;

/** Shows the new agreement in place of the one that it replaces, which moves to the archived agreements. */
export function useInsertBrokerComp() {
  const insertBrokerComp = useSave(api.brokerCompensations.insert, {
    title: "Couldn't Save Compensation",
    advice:
      "Your changes are still here. Try saving again; if this agreement was already edited, reopen the current agreement.",
    show: (store, { replacesId, ...terms }, pendingId) => {
      const lists = store.getAllQueries(api.brokerCompensations.listForInvestor);
      const replaced = lists.flatMap(({ value }) => value ?? []).find(({ _id }) => _id === replacesId);
      const orgId = replaced?.orgId ?? store.getQuery(api.organizations.getMine, {})?._id;
      if (!orgId) return;
      const added = {
        ...terms,
        orgId,
        _id: pendingId,
        _creationTime: Date.now(),
        appliesToAllStates: states.every((state) => terms.states[state]),
        isArchived: false,
      } as Agreement;
      for (const { args, value } of store.getAllQueries(api.brokerCompensations.list)) {
        if (!value) continue;
        const page = value.page.map((row) => (row._id === replacesId ? { ...row, isArchived: true } : row));
        const isFirst = args.paginationOpts.cursor === null;
        store.setQuery(api.brokerCompensations.list, args, { ...value, page: isFirst ? [added, ...page] : page });
      }
      for (const { args, value } of lists) {
        if (!value || args.investorNmlsId !== terms.investorNmlsId) continue;
        const others = value.filter(({ _id }) => _id !== replacesId);
        const archived = replaced ? [{ ...replaced, isArchived: true }] : [];
        const next = args.viewArchived
          ? [...archived, ...others].toSorted((a, b) => b._creationTime - a._creationTime)
          : [added, ...others];
        store.setQuery(api.brokerCompensations.listForInvestor, args, next);
      }
    },
  });
  return { insertBrokerComp };
}
