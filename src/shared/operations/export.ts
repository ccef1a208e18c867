// Operations on pages as pictures and new files.

export interface ExportOperations {}
