/** The skin of her head and body, but for her feet. Outfits cut holes into it by this name. */
export const SKIN_NAME = 'Top_Sara01A_M.001'
/** That of her feet: an outfit can cut only so many holes by one name, and a dress needs them all further up. */
export const FEET_NAME = 'Top_Sara01A_M.002'
