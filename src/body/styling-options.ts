/*
 * Gives the fixed choices that a request is sorted into: what is wanted, and then the style,
 * colour, garment, change or feeling that it names. The keys are what an answer comes back as, so
 * renaming one changes what the readers of answers must expect, while the descriptions only steer
 * the choice. Each list ends with a way out for words that fit nothing else: chat in the first,
 * none in the others. The lists are frozen, so no caller can alter them for another.
 */
import type { DirectionId } from '../looks/directions'
import type { Feeling } from './acted-feelings'

/** What the decision service may choose from: option id to the description it is sent, in offer order. */

export const WANTS = Object.freeze({
  look: 'Wear a new outfit, clothes, colours, makeup or hair, including a hint about what to wear ("something cozy", "dress for the beach", "穿得清凉一点")',
  restyle:
    'Change what she is wearing now a little: brighter, darker, less formal, more summery, cooler, cuter, in another colour, or the same with one piece changed',
  show: 'Show several outfits for the user to choose from, like a small fashion show',
  pose: 'Hold a still body position or pose ("make yourself comfortable", "strike a superhero pose", "sit on the floor")',
  act: 'Act out a feeling or a moment with her body and face ("act surprised", "pose like you just won", "look thoughtful", "像刚拿到奖一样")',
  photo: 'Take a picture or photo of her',
  back: 'Go back to what she wore or how she stood before',
  motion: 'Move: dance, jump, wave, spin, walk, exercise or another animation',
  chat: 'Anything else: conversation, a question, an opinion, a compliment, or a task for the computer',
})

/**
 * Words with two meanings are told apart by the descriptions: "cool to wear" belongs to summer,
 * but "cool" beside edgy and rock belongs to street.
 */
export const STYLES = Object.freeze({
  beach: 'Beach, pool, swimming, tropical holiday',
  summer: 'Hot weather, summer, light and airy, cool to wear ("清凉")',
  winter: 'Cold weather, snow, winter, warm layers',
  cozy: 'Cozy, comfy, lounging at home, soft and warm',
  elegant: 'Elegant, classy, formal, sophisticated',
  party: 'Party, club, festival, celebration',
  date: 'A date, romantic',
  evening: 'An evening out, dinner, night, cocktail',
  sport: 'Sport, gym, yoga, running, hiking',
  work: 'Office, work, business, an interview',
  casual: 'Casual, weekend, relaxed, everyday',
  street: 'Street style, edgy, cool, rock',
  cute: 'Cute, sweet, girly, pastel',
  bold: 'Bold, eye-catching, daring',
  none: 'No occasion or style named',
})

/**
 * Bright, dark and pastel are whole ranges, for requests that name no single colour. Near shades
 * share one key, so beige is answered as brown and navy as blue.
 */
export const COLOURS = Object.freeze({
  black: 'Black',
  white: 'White or cream',
  grey: 'Grey or silver',
  red: 'Red',
  pink: 'Pink',
  orange: 'Orange',
  brown: 'Brown, beige or tan',
  green: 'Green',
  blue: 'Blue or navy',
  purple: 'Purple or lilac',
  bright: 'Bright, colourful, vivid',
  dark: 'Dark colours',
  pastel: 'Pastel, soft light colours',
  none: 'No colour named',
})

/**
 * These are kinds of clothes that words can name, not what a character owns. A hat can be chosen
 * here and still be missing from her wardrobe.
 */
export const GARMENTS = Object.freeze({
  swimwear: 'A swimsuit or bikini',
  jeans: 'Jeans',
  shorts: 'Shorts',
  pants: 'Trousers or pants',
  dress: 'A dress',
  skirt: 'A skirt',
  coat: 'A coat or jacket',
  top: 'A top, shirt, T-shirt or sweater',
  boots: 'Boots',
  heels: 'Heels',
  sneakers: 'Sneakers',
  sandals: 'Sandals',
  scarf: 'A scarf',
  hat: 'A hat',
  none: 'No garment named',
})

/**
 * The type demands a description for each DirectionId, so a new direction can't be added without
 * one. Neighbours are kept apart on purpose: brighter is about colour, lighter about warmth, and
 * cooler about style and not weather.
 */
export const DIRECTIONS: Readonly<Record<DirectionId | 'none', string>> = Object.freeze({
  brighter: 'Brighter, more colourful, lighter colours',
  darker: 'Darker, moodier colours',
  more_formal: 'More formal, dressier, more elegant',
  less_formal: 'Less formal, more casual, relaxed',
  warmer: 'Warmer to wear, for colder weather, more layers',
  lighter: 'Lighter to wear, for hot weather, more summery, less clothing',
  cuter: 'Cuter, sweeter, softer, more girly',
  cooler: 'Cooler in style: edgier, sharper, more street ("再酷一点")',
  bolder: 'Bolder, more eye-catching',
  softer: 'Softer, calmer, more muted',
  simpler: 'Simpler, plainer',
  another_colour: 'The same clothes in another colour ("那件换个颜色")',
  swap_piece: 'The same look with one piece changed ("like before but with the pink top")',
  none: 'No change to the current look',
})

/**
 * As with the directions, a Feeling without a description here doesn't compile. Close feelings are
 * divided by their occasion: triumphant is for a win, proud for being pleased with herself,
 * excited for a thrill.
 */
export const ACTS: Readonly<Record<Feeling | 'none', string>> = Object.freeze({
  surprised: 'Surprised, amazed, shocked',
  triumphant: 'Triumphant, like she just won, celebrating a victory or an award',
  thoughtful: 'Thoughtful, thinking, pondering',
  shy: 'Shy, bashful, embarrassed',
  proud: 'Proud, confident, pleased with herself',
  scared: 'Scared, afraid, startled',
  sad: 'Sad, upset, lonely',
  excited: 'Excited, thrilled, overjoyed',
  cool: 'Cool, unimpressed, nonchalant',
  sleepy: 'Sleepy, tired, bored',
  loving: 'Loving, sincere, grateful',
  cheeky: 'Cheeky, playful, flirty',
  none: 'No feeling to act out',
})
