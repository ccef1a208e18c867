// Operations on erased areas.

export interface EraseOperations {}
