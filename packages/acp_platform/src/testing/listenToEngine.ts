/** Hears whatever is led to the loudspeaker from now on, the latest of it. */
export function listenToEngine(): () => AnalyserNode {
  const prototype: { connect(this: AudioNode, target: AudioNode): AudioNode } = AudioNode.prototype
  const { connect } = prototype
  let analyser: AnalyserNode | undefined
  prototype.connect = function (target) {
    if (target instanceof AudioDestinationNode) {
      analyser = new AnalyserNode(this.context)
      connect.call(this, analyser)
    }
    return connect.call(this, target)
  }
  return () => analyser as AnalyserNode
}
