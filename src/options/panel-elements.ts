import type { Choice } from './look-selection'

/** Her window's event that brings every panel up to date, as after a choice that was made elsewhere. */
export const REFRESH = 'pelliton-avatar-controls-refresh'

type Children = readonly (Node | string)[]

/** Makes an element with some of its properties set. */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]> = {},
  ...children: Children
): HTMLElementTagNameMap[Tag] {
  const made = Object.assign(document.createElement(tag), properties)
  made.append(...children)
  return made
}

export function button(label: string, pressed: () => void): HTMLButtonElement {
  return element('button', { type: 'button', onclick: pressed }, label)
}

/** A part that opens and closes under its heading. */
export function fold(heading: string, open: boolean, ...children: Children): HTMLDetailsElement {
  return element('details', { open }, element('summary', {}, heading), ...children)
}

/** A choice of one thing, or of none. */
export function selector(
  label: string,
  empty: string,
  choices: readonly Choice[],
  chosen: (id: string) => void,
): { readonly row: HTMLElement; readonly field: HTMLSelectElement } {
  const options = [{ id: '', label: empty }, ...choices]
  const field = element(
    'select',
    { ariaLabel: label },
    ...options.map((choice) => element('option', { value: choice.id }, choice.label)),
  )
  field.onchange = () => chosen(field.value)
  return { row: element('label', { className: 'choice' }, element('span', {}, label), field), field }
}

export function checkBox(
  label: string,
  changed: (on: boolean) => void,
): { readonly row: HTMLElement; readonly field: HTMLInputElement } {
  const field = element('input', { type: 'checkbox' })
  field.onchange = () => changed(field.checked)
  return { row: element('label', { className: 'switch' }, element('span', {}, label), field), field }
}
