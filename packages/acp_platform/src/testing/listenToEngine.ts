/** The engine's own way to the loudspeaker is the first that is made from now on. */
export function listenToEngine(): () => AnalyserNode {
  const prototype: { connect(this: AudioNode, target: AudioNode): AudioNode } = AudioNode.prototype
  const { connect } = prototype
  let analyser: AnalyserNode | undefined
  prototype.connect = function (target) {
    prototype.connect = connect
    analyser = new AnalyserNode(this.context)
    connect.call(this, analyser)
    return connect.call(this, target)
  }
  return () => analyser as AnalyserNode
}
