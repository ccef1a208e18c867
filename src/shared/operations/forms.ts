// Operations on form fields.

export interface FormsOperations {}
