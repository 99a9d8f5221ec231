/*
 * Holds plain data and computes nothing. Each wardrobe lists garments by body part, with the
 * colour slots that they show; a selection colours a slot under its name, as in `texture:coat`.
 * The relations between garments name either a garment's id or a whole part of the same wardrobe,
 * as the coat that needs a `bottom` and the scarf that needs the `coat`. They are bare strings, so
 * a renamed id, part or slot has to be changed wherever it is mentioned. WARDROBES gathers the
 * wardrobes by key and is the only export.
 */
import type { Wardrobe } from './look-rules'

/*
 * The wardrobes of characters whose models are made elsewhere: which garments there are and what goes together.
 * Mesh names, warmth, formality, occasions, materials, borrowed masks and personas come here together with each
 * model. Until then no combination of theirs is worn, because a garment without meshes would show nothing.
 */

const ZOV: Wardrobe = {
  name: 'Zov',
  skin: '#f3cdbd',
  identity: ['skin', 'eyes'],
  hair: ['hair', 'brows', 'lashes'],
  hairLinks: {
    brows: { light: 'zov-original/brows-026', dark: 'zov-original/brows-030' },
    lashes: { light: 'zov-original/lashes-031', dark: 'zov-original/lashes-035' },
  },
  garments: [
    {
      id: 'coat',
      part: 'outer',
      label: 'Tailored coat',
      colors: ['coat', 'top'],
      needs: ['bottom', 'onepiece'],
      excludes: ['top'],
      covers: ['top'],
      roles: [null, 'shirt'],
    },
    { id: 'scarf', part: 'neck', label: 'Ruffle scarf', colors: ['scarf'], needs: ['coat'] },
    { id: 'tshirt', part: 'top', label: 'Fitted T-shirt', colors: ['top'] },
    { id: 'skirt', part: 'bottom', label: 'Pleated skirt', colors: ['skirt'] },
    { id: 'jeans', part: 'bottom', label: 'Jeans', colors: ['jeans'], excludes: ['legwarmers'] },
    { id: 'dress', part: 'onepiece', label: 'Zip dress', colors: ['dress'] },
    {
      id: 'legwarmers',
      part: 'legwear',
      label: 'Slouch leg warmers',
      colors: ['stockings'],
      needs: ['boots'],
      excludes: ['jeans'],
    },
    { id: 'boots', part: 'feet', label: 'Ankle boots', colors: ['boots'] },
    { id: 'sneakers', part: 'feet', label: 'Sneakers', colors: ['sneakers'] },
    { id: 'heels', part: 'feet', label: 'Strappy heels', colors: ['heels'] },
  ],
}

/**
 * The blouse and the long skirt share the slot `dress`: one choice colours both, and colourPieces
 * counts it once, for whichever garment comes first. The sweatshirt has a fixed colour and no
 * slot, so it enters harmony as a piece of #dd7a2c under its own id. The base layer has neither
 * and adds no colour. Jewelry and earrings share their two slots as well, while `none` has no
 * entry and so shows none. The hair list is empty, so a colour for a slot `hair` counts as hidden.
 */
const ISELDA: Wardrobe = {
  name: 'Iselda',
  skin: '#e9a381',
  identity: ['skin', 'eyes'],
  hair: [],
  sets: [
    ['cloth-top', 'short-skirt'],
    ['zip-top', 'short-skirt'],
  ],
  accessories: [
    ['jewelry', []],
    ['earrings', []],
    ['none', []],
  ],
  accessoryColors: {
    jewelry: ['jewelry-metal', 'jewelry-stones'],
    earrings: ['jewelry-metal', 'jewelry-stones'],
  },
  garments: [
    { id: 'dress-top', part: 'top', label: 'Blouse with collar and cuffs', colors: ['dress'] },
    { id: 'zip-top', part: 'top', label: 'Zip-up sweater', colors: ['zip-top'] },
    { id: 'cloth-top', part: 'top', label: 'Cropped cloth top', colors: ['cloth-top'] },
    { id: 'tank-top', part: 'top', label: 'Spaghetti-strap tank', colors: ['tank-top'] },
    { id: 'sweatshirt', part: 'top', label: 'TomCAT sweatshirt', original: '#dd7a2c' },
    { id: 'long-skirt', part: 'bottom', label: 'Long plaid skirt', colors: ['dress'] },
    { id: 'short-skirt', part: 'bottom', label: 'Short skirt', colors: ['short-skirt'] },
    { id: 'shoes', part: 'feet', label: 'Ribbon flats', colors: ['shoes'] },
    { id: 'panties', part: 'under', label: 'Base layer', base: true },
  ],
}

/**
 * The flats are excluded by the three sports pieces, each on its own side, which leaves the
 * sneakers as the only shoes listed that go with them. A new sports piece needs the same entry.
 * The eyebrows stand under identity and not under hair, so validateLook takes a colour for them as
 * one for a hidden slot.
 */
const MING_MEI: Wardrobe = {
  name: 'Ming-Mei',
  skin: '#d99670',
  identity: ['skin', 'eyes', 'eyebrows'],
  hair: ['hair'],
  garments: [
    { id: 'dress', part: 'onepiece', label: 'Slip dress', colors: ['dress'] },
    {
      id: 'workout-top',
      part: 'top',
      label: 'Racerback workout top',
      colors: ['workout-top'],
      excludes: ['flats'],
    },
    { id: 'casual-top', part: 'top', label: 'Crop tank', colors: ['casual-top'] },
    { id: 'sports-bra', part: 'top', label: 'Sports bra', colors: ['sports-bra'], excludes: ['flats'] },
    {
      id: 'sports-shorts',
      part: 'bottom',
      label: 'Running shorts',
      colors: ['sports-shorts'],
      excludes: ['flats'],
    },
    { id: 'casual-shorts', part: 'bottom', label: 'Denim shorts', colors: ['casual-shorts'] },
    { id: 'flats', part: 'feet', label: 'Ballet flats', colors: ['flats'] },
    { id: 'sneakers', part: 'feet', label: 'Sneakers', colors: ['sneakers'] },
    { id: 'panties', part: 'under', label: 'Base layer', base: true },
  ],
}

/**
 * The first slot of a scheme leads and the others follow it, so the order within each list
 * matters. In colourPieces a follower is no colour of its own: flight suit, flight boots and armor
 * have six slots between them but give two pieces, `flight-suit` and `armor-base`. The boots show
 * only a follower and never give a piece, even beside the bodysuit. A generated look still has to
 * colour the followers that have swatches. The trim on the choker is in no scheme and is judged
 * for itself.
 */
const SERAPHIM: Wardrobe = {
  name: 'Seraphim',
  skin: '#f1c6b3',
  identity: ['skin', 'eyes', 'brows-and-lashes', 'teeth'],
  hair: ['hair'],
  schemes: [
    ['flight-suit', 'flight-leggings'],
    ['armor-base', 'armor-trim', 'armor-plates', 'armor-details'],
  ],
  garments: [
    {
      id: 'flight-suit',
      part: 'onepiece',
      label: 'Flight suit',
      colors: ['flight-suit', 'flight-leggings'],
    },
    { id: 'bodysuit', part: 'onepiece', label: 'Bodysuit', colors: ['bodysuit'] },
    { id: 'choker', part: 'neck', label: 'Choker', colors: ['bodysuit-trim'] },
    { id: 'flight-boots', part: 'feet', label: 'Flight boots', colors: ['flight-leggings'] },
    {
      id: 'light-armor',
      part: 'outer',
      label: 'Open Seraphim armor',
      colors: ['armor-base', 'armor-trim', 'armor-plates', 'armor-details'],
      needs: ['flight-suit'],
      excludes: ['choker'],
      anchor: 'light-armor',
    },
  ],
}

/**
 * The sweater has a slot and an original colour: #22384f stands in where the chosen variant has no
 * swatch, and comesIn counts it among the colours to be had. The jeans and shoes have neither, so
 * they add nothing to harmony or to the swatches on a card.
 */
const VOZA: Wardrobe = {
  name: 'Voza',
  pronouns: 'he',
  skin: '#e6b99c',
  identity: ['skin', 'eyes'],
  hair: ['hair'],
  garments: [
    { id: 'sweater', part: 'top', label: 'Layered sweater', colors: ['sweater'], original: '#22384f' },
    { id: 'jeans', part: 'bottom', label: 'Jeans' },
    { id: 'canvas-shoes', part: 'feet', label: 'Canvas shoes' },
  ],
}

/**
 * The coat brings its own T-shirt, which is why it covers the top and excludes the vest, the only
 * top listed. A slot needn't be called after its garment: the vest is coloured by
 * `texture:tactical-vest`.
 */
const HUGH: Wardrobe = {
  name: 'Hugh',
  pronouns: 'he',
  skin: '#f0c4ae',
  identity: ['skin', 'eyes'],
  hair: ['hair'],
  garments: [
    { id: 'vest', part: 'top', label: 'Black vest', colors: ['tactical-vest'] },
    { id: 'jeans', part: 'bottom', label: 'Jeans and belt', colors: ['jeans'] },
    {
      id: 'coat',
      part: 'outer',
      label: 'Coat and T-shirt',
      colors: ['coat'],
      excludes: ['vest'],
      covers: ['top'],
    },
    { id: 'boots', part: 'feet', label: 'Boots' },
  ],
}

/**
 * The key needn't match the name: `father` leads to Voza. Tim's entry is a shallow copy that
 * shares Hugh's garment list, so an edit there changes both. The cat has no garments; garmentsOf
 * gives null for such rules, and validateLook then leaves out the outfit and harmony checks.
 */
export const WARDROBES: Readonly<Record<string, Wardrobe>> = {
  zov: ZOV,
  iselda: ISELDA,
  'ming-mei': MING_MEI,
  seraphim: SERAPHIM,
  father: VOZA,
  hugh: HUGH,
  tim: { ...HUGH, name: 'Tim' },
  'cute-cat': { name: 'Cute Cat', skin: '#ffffff', identity: [], hair: [], garments: [] },
}
