/** The questions about the conversation: how they are put, and how their answers are read. */
export { text, textWeight } from './clean-input'
export * from './gesture-question'
export { interpretListen, type ListenDecision, type ListenQuestion, listenRequest } from './listen-question'
export * from './look-question'
export * from './question'
export * from './reply-question'
