import { makeAutoObservable, observableRef, runInAction } from 'mobx'
import { contactList } from '#client/contacts/list/contact-list.ts'
import type { Team } from '#common/im/records.ts'
import { isDiscussionGroup } from '#common/im/teams.ts'
import { im } from '#im/sdk/im.ts'
import { isMeant, isPersonMeant } from './is-meant.ts'

export class FindModel {
  text = ''
  private teams: readonly Team[] = []

  constructor() {
    makeAutoObservable<FindModel, 'teams'>(this, { teams: observableRef })
    void contactList.loadSpelling()
    void this.loadTeams()
  }

  get keyword(): string {
    return this.text.trim()
  }

  get friends(): readonly string[] {
    if (!this.keyword) return []
    const contacts = contactList.groups?.flatMap(group => group.contacts) ?? []
    return contacts.map(({ accountId }) => accountId).filter(id => isPersonMeant(id, this.keyword))
  }

  get discussions(): readonly Team[] {
    return this.found.filter(isDiscussionGroup)
  }

  get advancedTeams(): readonly Team[] {
    return this.found.filter(team => !isDiscussionGroup(team))
  }

  type(text: string): void {
    this.text = text
  }

  private get found(): readonly Team[] {
    return this.keyword ? this.teams.filter(team => this.isMeant(team.name)) : []
  }

  private isMeant(name: string): boolean {
    return isMeant(name, this.keyword, contactList.spell ?? (text => text))
  }

  private async loadTeams(): Promise<void> {
    const { data = [] } = await im.call('getJoinedTeamList')
    runInAction(() => {
      this.teams = data.filter(team => team.isValidTeam)
    })
  }
}
