import { parseAnyPhone } from "@velto/utils/phone";
import { type LeadFieldName, VELTO_FIELDS } from "./import-fields";
import { readNumber, readState, readTerm } from "./cell-readers";
import type { CsvRow, MappingProposal, MappingTransform } from "./import-mapping";

/** The names that lists of leads give their columns, in small letters and digits alone; the likeliest first. */
const ALIASES: Record<LeadFieldName, readonly string[]> = {
  "primaryBorrower.firstName": [
    "firstname",
    "borrowerfirstname",
    "first",
    "givenname",
    "fname",
    "vorname",
    "nombre",
    "nombres",
  ],
  "primaryBorrower.lastName": [
    "lastname",
    "borrowerlastname",
    "last",
    "surname",
    "familyname",
    "lname",
    "apellido",
    "apellidos",
    "nachname",
  ],
  "primaryBorrower.email": ["email", "emailaddress", "borroweremail", "mail", "contactemail", "primaryemail", "correo"],
  "primaryBorrower.phone": [
    ...["mobilephone", "cellphone", "mobile", "cell", "phone", "phonenumber", "borrowerphone", "primaryphone"],
    ...["telephone", "tel", "contactphone", "homephone", "phone1", "dayphone", "workphone", "telefono"],
  ],
  "primaryBorrower.ssn": ["ssn", "socialsecuritynumber", "socialsecurity", "social", "taxid", "borrowerssn"],
  "primaryBorrower.dob": ["dob", "dateofbirth", "birthdate", "birthday", "borrowerdob"],
  "subjectProperty.streetAddress": [
    ...["propertyaddress", "propertystreet", "street", "address"],
    ...["address1", "addressline1", "homeaddress", "direccion"],
  ],
  "subjectProperty.city": ["propertycity", "city", "town", "ciudad"],
  "subjectProperty.state": ["propertystate", "state", "statecode", "st", "region", "estado"],
  "subjectProperty.zip": [
    "propertyzip",
    "zip",
    "zipcode",
    "postalcode",
    "propertyzipcode",
    "postcode",
    "zippostalcode",
    "codigopostal",
  ],
  "subjectProperty.county": ["propertycounty", "county", "countyname"],
  "subjectProperty.estimatedValue": [
    ...["estimatedvalue", "propertyvalue", "homevalue", "estimatedhomevalue", "estimatedpropertyvalue", "value"],
    ...["appraisedvalue", "appraisalvalue", "currentvalue"],
    ...["purchaseprice", "houseprice", "marketvalue", "price"],
  ],
  "subjectProperty.type": ["propertytype", "hometype", "typeofproperty", "subjectpropertytype", "dwellingtype"],
  "app.leadProviderExternalId": [
    "leadid",
    "externalid",
    "providerleadid",
    "leadnumber",
    "referenceid",
    "recordid",
    "id",
  ],
  "app.leadProviderCampaign": ["campaign", "campaignname", "campaignid", "utmcampaign"],
  "app.leadProviderCost": ["leadcost", "cost", "costperlead", "leadprice", "cpl"],
  "loanSetup.loanAmount": [
    ...["loanamount", "requestedloanamount", "amountrequested", "requestedamount", "mortgageamount", "amount"],
    ...["loansize", "desiredloanamount"],
  ],
  "loanSetup.refiOrPurchase": ["loanpurpose", "purpose", "refiorpurchase", "transactiontype", "typeofloan"],
  "loanSetup.programProvider": ["loanprogram", "program", "loantype", "mortgagetype", "product"],
  "loanSetup.occupancy": ["occupancy", "occupancytype", "propertyuse", "propertyusage", "intendeduse", "usage"],
  "loanSetup.termInMonths": ["terminmonths", "loanterm", "term", "termmonths", "loanterminmonths", "loantermmonths"],
};

const FULL_NAMES = [
  "fullname",
  "name",
  "borrowername",
  "contactname",
  "customername",
  "leadname",
  "borrower",
  "contact",
];

const KNOWN = new Set([...Object.values(ALIASES).flat(), ...FULL_NAMES]);

/** Words for the lead itself in a column's name: "Client Email", "Mobile Phone Number". */
const OWN = new Set(
  "applicant borrower buyer client consumer contact customer homeowner lead legal main number primary prospect".split(
    " ",
  ),
);
/** Words for other people, who must not get the lead's letters and calls. */
const OTHERS = new Set(
  [
    "advisor agent assigned assignee broker co coapplicant coborrower emergency employer lender lo manager officer owner",
    "processor realtor referral referrer rep seller spouse user",
  ].flatMap((words) => words.split(" ")),
);

const SHORTENED: Record<string, string | undefined> = {
  ...{ addr: "address", amt: "amount", est: "estimated", prop: "property", val: "value" },
  // In public records a home has a site or "situs" address, and its owner a mailing address.
  ...{ site: "property", situs: "property" },
};

/** Parts of an address: "Property Address City" means the same as "Property City". */
const PLACES = new Set(["street", "city", "state", "zip", "zipcode", "county"]);

/** Of two people in one line the first is the lead: "Borrower 1 Email", "B2 Phone", "Second Applicant". */
const FIRST = /\b(?:b|borrower|applicant|buyer|client|owner) ?1\b/;
const SECOND =
  /\b(?:b|borrower|applicant|buyer|client|owner) ?2\b|\b(?:2nd|second) (?:borrower|applicant|buyer|client)\b/;

/** "ZipCode" has two words, as "Zip Code" has. */
function wordsOf(column: string): string[] {
  const words = column
    .replaceAll(/([a-z\d])([A-Z])/g, "$1 $2")
    .toLowerCase()
    // "Teléfono" is one word.
    .normalize("NFD")
    .replaceAll(/\p{M}/gu, "")
    .replaceAll(/[^a-z\d]+/g, " ")
    .replace(SECOND, "coborrower")
    .replace(FIRST, "borrower")
    .split(" ")
    .filter((word) => word && word !== "subject")
    .map((word) => (Object.hasOwn(SHORTENED, word) ? SHORTENED[word]! : word));
  return words.some((word) => PLACES.has(word)) ? words.filter((word) => word !== "address") : words;
}

/** A column's name without the words that say whose it is. */
function namesOf(column: string): { name: string; short: string } {
  const words = wordsOf(column);
  const name = words.join("");
  return { name, short: KNOWN.has(name) ? name : words.filter((word) => !OWN.has(word)).join("") };
}

type Test = (cell: string) => boolean;

const isPhone: Test = (cell) => parseAnyPhone(cell) !== null;
const isState: Test = (cell) => readState(cell) !== undefined;
const isNumber: Test = (cell) => readNumber(cell) !== undefined;
const isTerm: Test = (cell) => (readTerm(cell) ?? 0) >= 60;

/** What the cells of a column must look like; a name alone misleads: "State" may hold "Open". */
const TESTS: Partial<Record<LeadFieldName, Test>> = {
  "primaryBorrower.email": (cell) => cell.includes("@"),
  "primaryBorrower.phone": isPhone,
  "subjectProperty.state": isState,
  "subjectProperty.estimatedValue": isNumber,
  "app.leadProviderCost": isNumber,
  "loanSetup.loanAmount": isNumber,
  "loanSetup.termInMonths": isTerm,
};
/** These are recognised by their cells, whatever the column is called. */
const BY_VALUE: readonly LeadFieldName[] = ["primaryBorrower.email", "primaryBorrower.phone", "subjectProperty.state"];

/** A lead has several of these, and one is enough to reach it: each line gives the first that it has. */
const SEVERAL: readonly LeadFieldName[] = ["primaryBorrower.email", "primaryBorrower.phone"];

const TRANSFORMS: Partial<Record<LeadFieldName, MappingTransform[]>> = {
  "primaryBorrower.phone": [{ type: "phoneNormalize" }],
  "primaryBorrower.dob": [{ type: "dateParse" }],
  "subjectProperty.estimatedValue": [{ type: "numberParse" }],
  "app.leadProviderCost": [{ type: "numberParse" }],
  "loanSetup.loanAmount": [{ type: "numberParse" }],
};

/** Finds the column for each field, by the columns' names and their first cells. */
export function matchColumns(columnNames: readonly string[], records: readonly CsvRow[]): MappingProposal {
  const ofLead = columnNames.filter((column) => !wordsOf(column).some((word) => OTHERS.has(word)));
  const names = ofLead.map((column) => ({ column, ...namesOf(column) }));
  const taken = new Set<string>();
  const cells = (column: string) =>
    records.map((row) => (Object.hasOwn(row, column) ? (row[column] ?? "") : "").trim()).filter(Boolean);
  // Some cells say "n/a".
  const fits = (column: string, test: Test | undefined) =>
    !test || cells(column).filter(test).length * 2 >= cells(column).length;
  const holds = (column: string, test: Test) => cells(column).length > 0 && fits(column, test);
  /** The likeliest first. A second "Phone" is called "Phone_1". */
  const called = (aliases: readonly string[], test?: Test): string[] => {
    // "Lead value" is a price for the lead, not for a home.
    const nameIn = ({ name, short }: (typeof names)[number]) => (test === isNumber ? name : short);
    const found = aliases.flatMap((alias) => names.filter((each) => [alias, `${alias}1`].includes(nameIn(each))));
    return [...new Set(found.map(({ column }) => column))].filter((column) => !taken.has(column) && fits(column, test));
  };

  const fields: MappingProposal["fields"] = [];
  const propose = (
    targetField: LeadFieldName,
    columns: readonly string[],
    transforms = TRANSFORMS[targetField] ?? [],
  ) => {
    const sourceColumns = SEVERAL.includes(targetField) ? [...columns] : columns.slice(0, 1);
    if (sourceColumns.length === 0) return;
    for (const column of sourceColumns) taken.add(column);
    fields.push({ targetField, sourceColumns, transforms });
  };
  for (const { name } of VELTO_FIELDS) propose(name, called(ALIASES[name], TESTS[name]));
  for (const name of BY_VALUE) {
    if (fields.some(({ targetField }) => targetField === name)) continue;
    // Further columns of the kind may belong to another person.
    const found = ofLead.find((column) => !taken.has(column) && holds(column, TESTS[name]!));
    if (found !== undefined) propose(name, [found]);
  }
  const fullName = called(FULL_NAMES);
  const missing = (["primaryBorrower.firstName", "primaryBorrower.lastName"] as const).filter(
    (name) => !fields.some(({ targetField }) => targetField === name),
  );
  for (const name of missing) propose(name, fullName, [{ type: "splitName" }]);
  return { fields };
}

/** Fields that identify a person or a place. */
const PERSONAL = /^(?:primaryBorrower\.|subjectProperty\.streetAddress)/;
/** Words in the names of columns about a spouse or an agent, who are covered as well. */
const PERSONAL_WORDS = new Set(["name", "first", "last", "middle", "address", "street", "notes", "comments"]);

/** Whether a column's name speaks of a person, as "Client", "Co-Borrower" and "Spouse First" do, and "Lead Type" doesn't. */
function isOfPerson(column: string): boolean {
  const words = wordsOf(column).filter((word) => !/^\d+$/.test(word));
  return words.some((word) => PERSONAL_WORDS.has(word)) || words.every((word) => OWN.has(word) || OTHERS.has(word));
}

/**
 * The first lines for a model outside the company: numbers and the letters of personal columns are covered, only their
 * shape stays.
 */
export function maskedRecords(columnNames: readonly string[], records: readonly CsvRow[]): CsvRow[] {
  const personal = new Set(
    matchColumns(columnNames, records).fields.flatMap(({ targetField, sourceColumns }) =>
      PERSONAL.test(targetField) ? sourceColumns : [],
    ),
  );
  const masked = (column: string, cell: string) => {
    const isPersonal = personal.has(column) || isOfPerson(column) || cell.includes("@");
    const text = cell.slice(0, 200).replace(/\p{N}/gu, "0");
    return isPersonal
      ? text.replace(/\p{Lu}/gu, "X").replace(/\p{L}/gu, (letter) => (letter === "X" ? "X" : "x"))
      : text;
  };
  return records.map((row) =>
    Object.fromEntries(Object.entries(row).map(([column, cell = ""]) => [column, masked(column, cell)])),
  );
}
