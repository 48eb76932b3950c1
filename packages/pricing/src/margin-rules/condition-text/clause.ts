import type { MarginRuleCondition } from "../stored-condition";
import type { LoanOperator } from "../condition-labels";
import { parseMarginRuleConditions } from "../margin-rule-conditions";
import { fieldMatchers, isEnumeration, type LoanField, optionMatchers } from "./fields";
import { parseLoanConditionNumber } from "./number";
import { operatorMatchers } from "./operators";
import { localPart, type ParsedPart, type PartState, predicted, type Prediction } from "./parts";
import { wordPattern } from "./phrases";

type Operand = string | number;

/** How one condition of a text was understood. */
export interface ConditionClause {
  id: string;
  text: string;
  field: ParsedPart<LoanField>;
  operator: ParsedPart<LoanOperator>;
  value: ParsedPart<Operand | Operand[]>;
  /** Every operand found, as text. */
  values: string[];
  condition: MarginRuleCondition | null;
  error: string | null;
  state: PartState;
  /** The parts that wait for a prediction. */
  evaluation: { field: boolean; operator: boolean };
}

interface ClausePredictions {
  field: Prediction<LoanField>[];
  operator: Prediction<LoanOperator>[];
}

const RANGE_DASH = /(?<=[\dkmb])\s*[-–—]\s*(?=\$?\d)/gi;
const OPEN_END = /(?<=[\dkmb])\s*\+\s*$/i;
const LISTED = /,|\bor\b/i;
/** "620 < FICO" says the opposite of "FICO < 620". */
const REVERSED =
  /\d[\d,.]*(?:\s*(?:k|m|b|thousand|million|billion)\b)?\s*(?:is\s+)?(?:[<>≤≥]|(?:less|more|greater) than\b|(?:exceeds|over|under|above|below)\b)\D*$/i;
const JOINED = /,|\b(?:and|or)\b/i;
const NOT_BETWEEN = /\bnot\s+between\b/i;
const DANGLING = /(?:\b(?:and|or|to)|,)\s*$/i;
const FILLERS = new RegExp(
  `${
    wordPattern([
      "the",
      "a",
      "an",
      "loan",
      "loans",
      "property",
      "properties",
      "borrower",
      "with",
      "has",
      "have",
      "of",
      "is",
      "are",
      "dollar",
      "dollars",
      "usd",
    ]).source
  }|[?:]`,
  "gi",
);
const CONNECTORS = /\b(?:and|or|to)\b|,/gi;

export function parseCondition(id: string, text: string, predictions?: ClausePredictions): ConditionClause {
  const named = extractFields(text);
  const field = predicted(named.field, predictions?.field);
  const phrase = takeOperator(named.rest.replaceAll(RANGE_DASH, " to "));
  const operands =
    field.value && isEnumeration(field.value) ? extractEnums(phrase.rest, field.value) : extractNumbers(phrase.rest);
  const residue = operands.rest.replaceAll(FILLERS, " ").replaceAll(CONNECTORS, " ").trim();
  const notBetween = NOT_BETWEEN.test(text);

  const read = residue ? null : operatorOf(phrase, operands.values.length);
  // In "FICO under 620 for Texas" a prediction of the operator would leave Texas out.
  const namesAnother = residue !== "" && extractFields(residue).field.value !== null;
  const unclear = phrase.conflict || notBetween || namesAnother || REVERSED.test(named.rest);
  const operator = predicted(
    unclear ? localPart<LoanOperator>(null, "ambiguous") : localPart(read),
    predictions?.operator,
  );

  const unknownOption =
    field.value !== null && isEnumeration(field.value) && residue !== "" && (!predictions || LISTED.test(phrase.rest));
  const value = localPart(
    operandValue(operator.value, operands.values),
    operands.invalid || DANGLING.test(text) || notBetween || unknownOption ? "invalid" : undefined,
  );
  const finished = finish(field, operator, value, operands.values.length === 0 && residue === "");
  const testsPresence = operator.value === "isMissing" || operator.value === "isPresent";
  const state = clauseState(text, finished, value.state);
  return {
    id,
    text,
    field,
    operator,
    value: testsPresence ? { ...value, value: null } : value,
    values: testsPresence ? [] : operands.values.map(String),
    ...finished,
    state,
    evaluation: {
      field: text !== "" && field.state === "empty",
      operator: text !== "" && operator.state === "empty",
    },
  };
}

/** The field that the text names, or else the one whose options it names. */
function extractFields(text: string): { field: ParsedPart<LoanField>; rest: string } {
  const found = new Set<LoanField>();
  let rest = text;
  for (const { field, pattern } of fieldMatchers) {
    const without = rest.replaceAll(pattern, " ");
    if (without === rest) continue;
    found.add(field);
    rest = without;
  }
  if (found.size === 0)
    for (const { field, pattern, infersField } of optionMatchers)
      if (infersField && text.search(pattern) !== -1) found.add(field);
  const [first = null] = found;
  return { field: localPart(first, found.size > 1 ? "ambiguous" : undefined), rest };
}

interface OperatorPhrase {
  operator: LoanOperator | null;
  /** Another operator is named as well. */
  conflict: boolean;
  rest: string;
}

function takeOperator(text: string): OperatorPhrase {
  const found = operatorMatchers.find(({ pattern }) => pattern.test(text));
  let rest = found ? text.replace(found.pattern, " ") : text;
  const openEnd = OPEN_END.test(rest);
  if (openEnd) rest = rest.replace(OPEN_END, "");
  const conflict = operatorMatchers.some(({ operator, pattern }) => operator !== "eq" && pattern.test(rest));
  return { operator: openEnd ? "gte" : (found?.operator ?? null), conflict, rest };
}

/** Without an operator of their own, the operands tell: a range, a list or a single value. */
function operatorOf({ operator, rest }: OperatorPhrase, operands: number): LoanOperator | null {
  // "Is not Texas or Ohio" leaves out both.
  if (operator === "neq" && operands > 1 && JOINED.test(rest)) return "notIn";
  if (operator !== null && operator !== "eq") return operator;
  if (/\bto\b/i.test(rest)) return "between";
  if (operands > 1 && JOINED.test(rest)) return "in";
  return operands === 1 ? "eq" : operator;
}

interface Operands {
  values: Operand[];
  invalid: boolean;
  rest: string;
}

function extractEnums(text: string, field: LoanField): Operands {
  let rest = text.replaceAll(/(?<=\S)\s+or\s+/gi, " ");
  const values = new Set<string>();
  for (const matcher of optionMatchers) {
    if (matcher.field !== field) continue;
    const without = rest.replaceAll(matcher.pattern, " ");
    if (without !== rest) values.add(matcher.option);
    rest = without;
  }
  return { values: [...values], invalid: false, rest };
}

/** Whether a text names options of the field and nothing else, as "ohio" does after "not in texas and". */
export function namesOptionsOnly(text: string, field: LoanField): boolean {
  if (!isEnumeration(field)) return false;
  const { values, rest } = extractEnums(text, field);
  return values.length > 0 && rest.replaceAll(CONNECTORS, " ").trim() === "";
}

const NUMERIC_TOKEN = /(?<![\w.])[+-]?\$?(?:\d[\d,.]*|\.\d+)(?:\s+(?:thousand|million|billion|k|m|b)\b|[a-z]\w*)?%?/gi;

const SCALED = /\d\s*(?:k|m|b|thousand|million|billion)\b/i;

function extractNumbers(text: string): Operands {
  const values: number[] = [];
  let invalid = false;
  const rest = text.replaceAll(NUMERIC_TOKEN, (token, offset: number) => {
    const separates = token.endsWith(",") && text.slice(offset + token.length).trim() !== "";
    const number = parseLoanConditionNumber(separates ? token.slice(0, -1) : token);
    if (number === null) invalid = true;
    else values.push(number);
    return " ";
  });
  // "100 to 200k" hardly means from $100 on.
  const sharesScale = values.length > 1 && SCALED.test(text) && values.some((value) => value !== 0 && value < 1000);
  return { values, invalid: invalid || sharesScale, rest };
}

function operandValue(operator: LoanOperator | null, values: Operand[]): Operand | Operand[] | null {
  const [first = null] = values;
  const takesList = operator === "in" || operator === "notIn" || operator === "between";
  return values.length > 1 || (takesList && first !== null) ? values : first;
}

function finish(
  field: ParsedPart<LoanField>,
  operator: ParsedPart<LoanOperator>,
  value: ParsedPart<Operand | Operand[]>,
  nothingElse: boolean,
): Pick<ConditionClause, "condition" | "error"> {
  const testsPresence = operator.value === "isMissing" || operator.value === "isPresent";
  const complete =
    field.state === "resolved" &&
    operator.state === "resolved" &&
    (testsPresence ? value.state !== "invalid" && nothingElse : value.state === "resolved");
  if (!complete) return { condition: null, error: null };
  const comparison = { type: "comparison", field: field.value, operator: operator.value };
  try {
    const [condition = null] = parseMarginRuleConditions([
      testsPresence ? comparison : { ...comparison, value: value.value },
    ]);
    return { condition, error: null };
  } catch {
    return { condition: null, error: "The value or operator does not fit this field." };
  }
}

function clauseState(
  text: string,
  { condition, error }: Pick<ConditionClause, "condition" | "error">,
  value: PartState,
): PartState {
  if (text === "") return "empty";
  if (condition) return "resolved";
  return error || value === "invalid" ? "invalid" : "ambiguous";
}
