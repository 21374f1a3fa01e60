/*
 * Gives members what they need to go live on a project's channel, its key and a token, and tells
 * how many are connected there. The first two calls check the membership by opening the project;
 * the last one is open to anybody and relies on the token instead.
 */
import { realtimeCalls as calls } from '@quavella/qv_api_client/contract/collaboration'
import { type Session, sessionIdOf } from '../accounts/Sessions.ts'
import type { Projects } from '../projects/Projects.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { answering } from '../requests/answering.ts'
import { ServiceError } from '../requests/ServiceError.ts'
import type { ChannelTokens } from './ChannelTokens.ts'

interface RealtimeParts {
  readonly projects: Projects
  readonly tokens: ChannelTokens
  readonly realtime: RealtimeHost
}

const answer = answering<RealtimeParts>()

export const realtimeRoutes = [
  answer(calls.key, async ({ projectId }, { user }, { projects }, reply) => {
    const { channelKey } = projects.open(projectId, user.id)
    reply.header('Cache-Control', 'no-store')
    return Buffer.from(channelKey).toString('base64')
  }),

  answer(
    calls.authenticate,
    async ({ projectId, clientId }, { user, session }, { projects, tokens }, reply) => {
      const project = projects.open(projectId, user.id)
      // The client id is optional, but one that is sent has to be the user's own number as text.
      if (clientId !== undefined && clientId !== String(user.id)) {
        throw new ServiceError('AccessDeniedException', 'You are another user.')
      }
      reply.header('Cache-Control', 'no-store')
      // The token is tied to the session as well as the user, so it stops working once that
      // session ends.
      return tokens.issue(project.id, user.id, sessionIdOf(session as Session))
    },
  ),

  answering<RealtimeParts>({ config: { access: 'anybody' } })(
    calls.channel,
    async ({ projectId }, { headers }, { tokens, realtime }) => {
      const grant = tokens.read(/^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '')
      // A missing or malformed header is read as an empty token, and a valid token for another
      // channel is refused too.
      if (typeof grant !== 'object' || grant.channel !== projectId) {
        throw new ServiceError('LoginRequiredException', 'This channel needs a token of its own.')
      }
      const { connections, members } = realtime.occupancy(projectId)
      // Each connection counts as a subscriber: with two, subscribers and presenceConnections are
      // 2 as well.
      const metrics = {
        connections,
        publishers: 0,
        subscribers: connections,
        presenceConnections: connections,
        presenceMembers: members,
        presenceSubscribers: connections,
        objectSubscribers: 0,
        objectPublishers: 0,
      } as const
      return {
        name: projectId,
        channelId: projectId,
        status: { isActive: connections > 0, occupancy: { metrics } },
      }
    },
  ),
]
