import { compareValues, jsonToConvex, type ValidatorJSON, type Value } from "convex/values";

/** What is wrong with a value, naming the path, or null. Values stay out of the text, since it may be logged. */
export type Check = (value: Value | undefined, path: string) => string | null;
type IsIdOf = (id: string, table: string) => boolean;

const kinds: Partial<Record<ValidatorJSON["type"], (value: Value | undefined) => boolean>> = {
  null: (value) => value === null,
  number: (value) => typeof value === "number",
  bigint: (value) => typeof value === "bigint",
  boolean: (value) => typeof value === "boolean",
  string: (value) => typeof value === "string",
  bytes: (value) => value instanceof ArrayBuffer,
  any: (value) => value !== undefined,
};

export function compileValidator(validator: ValidatorJSON, isIdOf: IsIdOf): Check {
  const wrong = (path: string, value: Value | undefined, expected: string) =>
    `${path} should be ${expected}, but is ${describe(value)}.`;
  switch (validator.type) {
    case "id": {
      const { tableName } = validator;
      return (value, path) =>
        typeof value === "string" && isIdOf(value, tableName) ? null : wrong(path, value, `an id of "${tableName}"`);
    }
    case "literal": {
      const expected = jsonToConvex(validator.value);
      return (value, path) =>
        value === expected || compareValues(value, expected) === 0
          ? null
          : wrong(path, value, JSON.stringify(validator.value));
    }
    case "array": {
      const item = compileValidator(validator.value, isIdOf);
      return (value, path) => {
        if (!Array.isArray(value)) return wrong(path, value, "a list");
        return firstProblem(value, (entry, index) => item(entry, `${path}[${index}]`));
      };
    }
    case "union": {
      const members = validator.value.map((member) => compileValidator(member, isIdOf));
      return (value, path) => {
        const problems: string[] = [];
        for (const member of members) {
          const problem = member(value, path);
          if (problem === null) return null;
          problems.push(problem);
        }
        // The member that matched deepest tells most about what is wrong.
        return problems.sort((a, b) => pathLength(b) - pathLength(a))[0] ?? wrong(path, value, "nothing");
      };
    }
    case "record": {
      const key = compileValidator(validator.keys as ValidatorJSON, isIdOf);
      const item = compileValidator(validator.values.fieldType, isIdOf);
      return (value, path) => {
        if (!isObject(value)) return wrong(path, value, "an object");
        return firstProblem(Object.entries(value), ([name, entry]) => {
          return key(name, `The name ${path}.${name}`) ?? item(entry, `${path}.${name}`);
        });
      };
    }
    case "object":
      return compileObject(validator, isIdOf);
    default: {
      const fits = kinds[validator.type];
      if (!fits) throw new Error(`Unknown validator "${validator.type}".`);
      return (value, path) => (fits(value) ? null : wrong(path, value, `a value of type ${validator.type}`));
    }
  }
}

function compileObject(validator: Extract<ValidatorJSON, { type: "object" }>, isIdOf: IsIdOf): Check {
  const fields = Object.entries(validator.value).map(([name, { fieldType, optional }]) => ({
    name,
    optional,
    check: compileValidator(fieldType, isIdOf),
  }));
  const names = new Set(fields.map((field) => field.name));
  return (value, path) => {
    if (!isObject(value)) return `${path} should be an object, but is ${describe(value)}.`;
    const problem = firstProblem(fields, ({ name, optional, check }) => {
      const entry = value[name];
      if (entry !== undefined) return check(entry, `${path}.${name}`);
      return optional ? null : `${path} lacks the required field "${name}".`;
    });
    if (problem) return problem;
    for (const name in value) {
      if (!names.has(name) && value[name] !== undefined) return `${path} has the unknown field "${name}".`;
    }
    return null;
  };
}

function firstProblem<T>(entries: readonly T[], check: (entry: T, index: number) => string | null): string | null {
  for (let index = 0; index < entries.length; index++) {
    const problem = check(entries[index]!, index);
    if (problem) return problem;
  }
  return null;
}

const pathLength = (problem: string) => problem.indexOf(" ");

function isObject(value: Value | undefined): value is Record<string, Value> {
  return typeof value === "object" && value !== null && !Array.isArray(value) && !(value instanceof ArrayBuffer);
}

function describe(value: Value | undefined): string {
  if (value === undefined) return "missing";
  if (value === null) return "null";
  if (Array.isArray(value)) return "a list";
  if (value instanceof ArrayBuffer) return "bytes";
  return typeof value === "object" ? "an object" : `a ${typeof value}`;
}
