import { plain } from './normalize-request'
import { deniedReply } from './reply-action'

const OTHER_SUBJECT = new RegExp(
  [
    '衣服|服装|裙|装扮|造型|发型|头发|声音|嗓音|话题|歌|曲子|音乐|故事|笑话|问题|名字|语言|颜色|背景|表情',
    '位置|地方|角色|形象|模型',
    '\\b(?:outfit|clothes|dress|hair|voice|topic|subject|song|music|story|joke|question|name|language)\\b',
    '\\b(?:colou?r|background|expression|character|avatar|model|place|spot)\\b',
  ].join('|'),
  'i',
)
const NO_PROBLEM = /没问题|no problem/gi

const SAME_AGAIN = /一遍|一次|重新|重复|\b(?:again|once more|one more time|repeat)\b/
const CHANGE = /换|另|不一样|不同|别的|\b(?:another|different|else)\b/
const ANOTHER = new RegExp(
  [
    '再(?:来|换|跳|做|表演|给我)|换(?:一?[个段支曲种下]|别的|成)|另外?一?[个段支种]',
    '不一样|不同的|别的|其[他它]的|下一[个段支]',
    '\\b(?:another|a different|different one|something (?:else|different)|(?:switch|change) it up)\\b',
    '\\b(?:next one|one more|a new one|the other one)\\b',
  ].join('|'),
)

const CLAUSE = /[^。!?.;；\n]+[。!?.;；\n]*/g
const COMMITS = new RegExp(
  [
    '换|另|不一样|不同|新的|别的|再(?:来|跳|给你|表演)|下一[个段支]',
    '\\b(?:another|different|something (?:else|new)|new one|next one|one more)\\b|\\b(?:switch|chang)',
  ].join('|'),
  'i',
)
const UNCOMMITTED =
  /\?$|什么|哪|吗|要不要|想不想|如果|要是|\b(?:if|would|could|might|which|what|do you want)\b/i

/** The user asked for another, different performance, and her reply commits to one. */
export function anotherPerformance(user: string, reply: string): boolean {
  const asked = plain(user).toLowerCase()
  const said = plain(reply)
  if (!said || deniedReply(said)) return false
  if (OTHER_SUBJECT.test(`${asked} ${said}`.replace(NO_PROBLEM, ''))) return false
  if (!ANOTHER.test(asked) || (SAME_AGAIN.test(asked) && !CHANGE.test(asked))) return false
  const clauses = said.match(CLAUSE) ?? []
  return clauses.some((clause) => COMMITS.test(clause) && !UNCOMMITTED.test(clause.trim()))
}
