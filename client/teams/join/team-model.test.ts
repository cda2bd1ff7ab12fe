import { beforeEach, expect, test, vi } from 'vitest'
import { openTeamChat } from '#client/chat/page/pages.ts'
import { ImCode } from '#common/im/codes.ts'
import { fakeIm } from '#im/sdk/testing.ts'
import type { ImResult } from '#im/sdk/types.ts'
import { showAppToast } from '#ui/toast.tsx'
import { TeamModel } from './team-model.ts'

vi.mock('#client/chat/page/pages.ts', () => ({ openTeamChat: vi.fn() }))
vi.mock('#ui/toast.tsx', () => ({ showAppToast: vi.fn() }))
beforeEach(() => void vi.clearAllMocks())

const team = (joinMode: number) => ({ code: 200, data: { joinMode } })

test.each<[string, ImResult<unknown>, string | undefined]>([
  ['a free team lets everybody in', team(0), undefined],
  ['who is in it already gets in', { code: ImCode.alreadyMember }, undefined],
  ['others decide about it', team(1), '申请已发送'],
  ['the service says why not', { code: ImCode.noTeamRight, errorDetails: '该群不允许申请加入' }, '该群不允许申请加入'],
  ['or does not say why', { code: ImCode.serverError }, '申请发送失败'],
])('%s', async (_, answer, message) => {
  const model = new TeamModel('7', fakeIm({ answers: { applyJoinTeam: answer, getTeamInfo: { code: ImCode.notFound } } }))
  await model.apply()
  expect(vi.mocked(openTeamChat).mock.calls).toEqual(message ? [] : [['7']])
  expect(vi.mocked(showAppToast).mock.calls).toEqual(message ? [[message]] : [])
})
