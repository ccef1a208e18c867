// Stands in for Node's types in the engine's check. Those of `docx` ask for them, and `process` would then pass in a worker.
