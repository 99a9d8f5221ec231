// A character may carry a second rig, such as her armour's: its bones have a prefix that ends in a colon.

/** The part of a name after its rig's prefix. */
export const localName = (name: string): string => name.slice(name.lastIndexOf(':') + 1)

/** The rig's prefix with its colon; empty without one. */
export const namespaceOf = (name: string): string => name.slice(0, name.lastIndexOf(':') + 1)
