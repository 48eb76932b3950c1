import { expect, test } from "vitest";
import { personName } from "./person-name";

test.each([
  [{ fullName: " Ada Roe ", firstName: "Eve" }, "Ada Roe"],
  [{ fullName: "", firstName: "Ada", lastName: "Roe" }, "Borrower"],
  [{ firstName: " Ada ", lastName: " " }, "Ada"],
  [{}, "Borrower"],
])("%j is shown as %s", (person, name) => expect(personName(person)).toBe(name));
