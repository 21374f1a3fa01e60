/** Hears whatever is led to the loudspeaker from now on: the latest of it that runs. */
export function listenToEngine(): () => AnalyserNode {
  const prototype: { connect(this: AudioNode, target: AudioNode): AudioNode } = AudioNode.prototype
  const { connect } = prototype
  const analysers: AnalyserNode[] = []
  prototype.connect = function (target) {
    if (target instanceof AudioDestinationNode) {
      const analyser = new AnalyserNode(this.context)
      analysers.push(analyser)
      connect.call(this, analyser)
    }
    return connect.call(this, target)
  }
  return () =>
    (analysers.findLast(({ context }) => context.state === 'running') ?? analysers.at(-1)) as AnalyserNode
}
