import { z } from 'zod'
import { withoutBlanks } from '#common/characters.ts'
import type { Text } from '#common/text.ts'
import { fits, says } from '#server/core/schemas.ts'
import { findBannedNameWord, findBannedWord } from './banned-words.ts'

interface Kind {
  /** As it stands in a sentence: `['昵称', 'your name']`. */
  called: Text
  most: number
  /** An emoji counts as all the signs that it is made of. */
  countsSigns?: boolean
  mayBeEmpty?: boolean
  /** Names also may not pretend to be somebody official. */
  isName?: boolean
}

/** For schemas: what somebody writes for others to read, and is told when they cannot. */
export function writtenText({ called: [chinese, english], most, countsSigns = false, mayBeEmpty = false, isName = false }: Kind) {
  const findWord = isName ? findBannedNameWord : findBannedWord
  return z
    .string()
    .trim()
    .refine(text => mayBeEmpty || withoutBlanks(text) !== '', says(`请填写${chinese}`, `Please enter ${english}`))
    .refine(
      countsSigns ? text => text.length <= most : fits(most),
      says(`${chinese}最多${most}个字`, `Please use at most ${most} characters for ${english}`),
    )
    .refine(text => !findWord(text), says(`${chinese}包含敏感词，请修改`, `Please change ${english}: some words are not allowed`))
}
