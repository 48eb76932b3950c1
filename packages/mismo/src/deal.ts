import { xmlItems, xmlPath, xmlString } from "./values";
import type { XmlRecord, XmlValue } from "./xml";

/** Leads from a house to what is owed on it. */
export const LIEN = "ASSET_IsAssociatedWith_LIABILITY";
/** Leads from a borrower to the co-borrower of a joint credit report. */
export const JOINT_CREDIT = "ROLE_SharesJointCreditReportWith_ROLE";

/** The one loan application of a file, with the links between its elements. */
export interface Deal {
  element: XmlRecord;
  relationships: Relationship[];
  /** Labels that relationships of a type lead to from a label, in their order. */
  linked: (type: string, from: string | undefined) => string[];
  /** The path of an element in the file. */
  pathOf: (element: XmlRecord) => string | undefined;
}

export interface Relationship {
  from: string | undefined;
  to: string | undefined;
  type: string | undefined;
}

export function readDeal(element: XmlRecord, paths: ReadonlyMap<XmlRecord, string>): Deal {
  const relationships = xmlItems(element.RELATIONSHIPS, "RELATIONSHIP").map(readRelationship);
  const links = new Map<string, string[]>();
  const keyOf = (type: string, from: string) => `${type} ${from}`;
  for (const { from, to, type } of relationships) {
    if (from === undefined || to === undefined || type === undefined) continue;
    const key = keyOf(type, from);
    const known = links.get(key);
    if (known) known.push(to);
    else links.set(key, [to]);
  }
  return {
    element,
    relationships,
    linked: (type, from) => (from === undefined ? [] : (links.get(keyOf(type, from)) ?? [])),
    pathOf: (record) => paths.get(record),
  };
}

/** Loan files write the type as the last step of an address. */
function readRelationship(element: XmlRecord): Relationship {
  const role = xmlString(element.arcrole);
  return {
    from: xmlString(element.from),
    to: xmlString(element.to),
    type: role?.slice(role.lastIndexOf("/") + 1),
  };
}

/** The address of each record below the message, such as "/MESSAGE[0]/DEAL_SETS[0]". */
export function sourcePaths(message: XmlRecord): Map<XmlRecord, string> {
  const paths = new Map<XmlRecord, string>();
  const visit = (value: XmlValue | undefined, path: string, name: string, position: number): void => {
    // Most of a file is text, for which no address is put together.
    if (typeof value !== "object") return;
    if (Array.isArray(value)) {
      value.forEach((item, index) => visit(item, path, name, index));
      return;
    }
    const own = `${path}/${name}[${position}]`;
    paths.set(value, own);
    for (const child in value) visit(value[child], own, child, 0);
  };
  visit(message, "", "MESSAGE", 0);
  return paths;
}

export function dealParties(deal: XmlRecord): XmlRecord[] {
  return xmlItems(deal.PARTIES, "PARTY");
}

export function partyRoles(party: XmlRecord): XmlRecord[] {
  return xmlItems(xmlPath(party, "ROLES"), "ROLE");
}
