import { compareValues, jsonToConvex, type JSONValue, type Value } from "convex/values";

export type Fields = Record<string, Value>;
type Expression = (document: Fields) => Value | undefined;
export type Predicate = (document: Fields) => boolean;

/** Turns the filter expressions of the database functions into closures, once for each query. */
export function compileFilter(expression: JSONValue): Predicate {
  const evaluate = compile(expression);
  return (document) => evaluate(document) === true;
}

export function fieldReader(path: string): Expression {
  if (!path.includes(".")) return (document) => document[path];
  const names = path.split(".");
  return (document) => {
    let value: Value | undefined = document;
    for (const name of names) {
      if (value === null || typeof value !== "object" || Array.isArray(value)) return undefined;
      value = (value as Fields)[name];
    }
    return value;
  };
}

/** Index ranges and search filters write an absent value as a marker, as JSON knows no undefined. */
export function valueFromJson(json: JSONValue): Value | undefined {
  if (json !== null && typeof json === "object" && !Array.isArray(json) && "$undefined" in json) return undefined;
  return jsonToConvex(json);
}

function compile(expression: JSONValue): Expression {
  const [operator, operand] = Object.entries(expression as Record<string, JSONValue>)[0] ?? [];
  if (operator === "$field") return fieldReader(operand as string);
  if (operator === "$literal") {
    const value = valueFromJson(operand!);
    return () => value;
  }
  if (operator === "$not" || operator === "$neg") {
    const inner = compile(operand!);
    return operator === "$not" ? (document) => !inner(document) : (document) => calculate("$neg", inner(document), 0);
  }
  const parts = (operand as JSONValue[]).map(compile);
  if (operator === "$and") return (document) => parts.every((part) => part(document) === true);
  if (operator === "$or") return (document) => parts.some((part) => part(document) === true);
  const [left, right] = parts as [Expression, Expression];
  switch (operator) {
    case "$eq":
      return (document) => isEqual(left(document), right(document));
    case "$neq":
      return (document) => !isEqual(left(document), right(document));
    case "$lt":
      return (document) => order(left(document), right(document)) < 0;
    case "$lte":
      return (document) => order(left(document), right(document)) <= 0;
    case "$gt":
      return (document) => order(left(document), right(document)) > 0;
    case "$gte":
      return (document) => order(left(document), right(document)) >= 0;
    case "$add":
    case "$sub":
    case "$mul":
    case "$div":
    case "$mod":
      return (document) => calculate(operator, left(document), right(document));
    default:
      throw new Error(`Unknown filter operator ${operator}.`);
  }
}

function isEqual(left: Value | undefined, right: Value | undefined): boolean {
  if (typeof left === "object" && left !== null && typeof right === "object" && right !== null) {
    return compareValues(left, right) === 0;
  }
  return left === right || (Number.isNaN(left) && Number.isNaN(right));
}

function order(left: Value | undefined, right: Value | undefined): number {
  return typeof left === "number" && typeof right === "number" && left !== 0
    ? left - right
    : compareValues(left, right);
}

function calculate(operator: string, left: Value | undefined, right: Value | undefined): Value {
  const isInteger = typeof left === "bigint";
  if ((!isInteger && typeof left !== "number") || (operator !== "$neg" && typeof left !== typeof right)) {
    throw new Error("Filters can only calculate with two numbers of the same kind.");
  }
  const a = left as number;
  const b = right as number;
  switch (operator) {
    case "$add":
      return a + b;
    case "$sub":
      return a - b;
    case "$mul":
      return a * b;
    case "$div":
      return a / b;
    case "$mod":
      return a % b;
    default:
      return -a;
  }
}
