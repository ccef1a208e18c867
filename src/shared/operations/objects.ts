// Operations on the objects that a page draws.

export interface ObjectsOperations {}
