/** The modules of the program's own functions; each is loaded when one of its functions is first called. */
export const modules = import.meta.glob([
  "../../packages/backend/convex/**/*.ts",
  "!**/{_generated,lib,migrations,model,schema}/**",
  "!**/demo/**",
  "!**/{schema,auth.config,*.test}.ts",
]);
