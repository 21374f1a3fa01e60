import { type ChannelDetails, realtimePaths as paths } from '@quavella/qv_api_client/contract/collaboration'
import type { FastifyInstance, FastifyReply } from 'fastify'
import type { Projects } from '../projects/Projects.ts'
import type { RealtimeHost } from '../realtime/RealtimeHost.ts'
import { id, optional, read, text } from '../requests/read.ts'
import { ServiceError } from '../ServiceError.ts'
import type { ChannelTokens } from './ChannelTokens.ts'

export interface RealtimeParts {
  readonly projects: Projects
  readonly tokens: ChannelTokens
  readonly realtime: RealtimeHost
}

const sendText = (reply: FastifyReply, text: string) =>
  reply.type('application/json').header('Cache-Control', 'no-store').send(JSON.stringify(text))

export function realtimeRoutes(service: FastifyInstance, { projects, tokens, realtime }: RealtimeParts) {
  service.get(paths.key, async ({ user, params }, reply) => {
    const { channelKey } = projects.open(read(params, { projectId: id }).projectId, user.id)
    return sendText(reply, Buffer.from(channelKey).toString('base64'))
  })

  service.get(paths.authenticate, async ({ user, params, query }, reply) => {
    const project = projects.open(read(params, { projectId: id }).projectId, user.id)
    const { clientId = String(user.id) } = read(query, { clientId: optional(text) })
    if (clientId !== String(user.id)) throw new ServiceError('AccessDeniedException', 'You are another user.')
    return sendText(reply, tokens.issue(project.id, user.id))
  })

  service.get(
    paths.channel,
    { config: { access: 'anybody' } },
    async ({ params, headers }): Promise<ChannelDetails> => {
      const { projectId } = read(params, { projectId: id })
      const grant = tokens.read(/^Bearer (.+)$/.exec(headers.authorization ?? '')?.[1] ?? '')
      if (typeof grant !== 'object' || grant.channel !== projectId) {
        throw new ServiceError('LoginRequiredException', 'This channel needs a token of its own.')
      }
      const { connections, members } = realtime.occupancy(projectId)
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
  )
}
