// Operations on a page's content as such.

export interface ContentOperations {}
