import { relative } from "node:path";

const MINUTES = Number(process.env.VELTO_TEST_MINUTES ?? 45);

/**
 * A reporter that closes a run with its figures, and names the files that never ran: a browser that didn't start takes all
 * component tests along, and counts none of them as failed. It also ends a run which would never end by itself.
 */
export default class TestSummary {
  #waiting = new Set();
  #limit;

  onTestRunStart(specifications) {
    for (const { project, moduleId } of specifications) this.#waiting.add(nameOf(project, moduleId));
    this.#limit = setTimeout(() => {
      tell(`The tests didn't end within ${MINUTES} minutes.`, this.#waiting);
      process.exit(1);
    }, MINUTES * 60_000);
  }
  onTestModuleEnd(module) {
    const hasRun = [...module.children.allTests()].some(
      (test) => !["pending", "skipped"].includes(test.result().state),
    );
    if (hasRun && module.errors().length === 0) this.#waiting.delete(nameOf(module.project, module.moduleId));
  }
  onTestRunEnd(modules) {
    clearTimeout(this.#limit);
    const states = modules.flatMap(({ children }) => [...children.allTests()].map((test) => test.result().state));
    const count = (state) => states.filter((other) => other === state).length;
    if (this.#waiting.size > 0) tell("These files didn't run, or not to their end:", this.#waiting);
    // Counts files that never ran: otherwise a run without half of its tests would close with "0 failed".
    console.log(`${count("passed")} passed, ${count("failed") + this.#waiting.size} failed`);
  }
}

function tell(title, names) {
  console.error(`\n${title} ${names.size} files`);
  for (const name of [...names].slice(0, 20)) console.error(`  ${name}`);
}

const nameOf = (project, file) => `${project.name}  ${relative(process.cwd(), file)}`;
