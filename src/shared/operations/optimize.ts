// Operations on a file's size.

export interface OptimizeOperations {}
