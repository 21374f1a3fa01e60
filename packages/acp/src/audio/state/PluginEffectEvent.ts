import type { ChannelId } from '@quavella/qproject/channels/ChannelId'

/** The engine's notices of an effect that changed inside it, such as from a plug-in's own editor. */
export type PluginEffectEvent = ParameterEvent | ProcessorChangedEvent

interface OfEffect {
  readonly channel: ChannelId
  /** The effect's id in the channel's chain. */
  readonly effect: string
}

export type ParameterEvent = OfEffect & { readonly param: string } & (
    | { readonly type: 'ParameterChangedEvent'; readonly value: number }
    | { readonly type: 'ParameterGestureBeginEvent' | 'ParameterGestureEndEvent' }
  )

interface ProcessorChangedEvent extends OfEffect {
  readonly type: 'ProcessorChangedEvent'
  /** State outside the parameters. */
  readonly nonParam: boolean
  readonly program: boolean
  readonly latency: boolean
}
