/** So many elements are copied together. */
const pieceSize = 512

/** An immutable list that may get very long: to change its end costs the same, however much stands before that. */
export class LongList<Element> implements Iterable<Element> {
  static readonly empty = new LongList<never>([], 0)

  readonly length: number
  private readonly pieces: readonly (readonly Element[])[]

  private constructor(pieces: readonly (readonly Element[])[], length: number) {
    this.pieces = pieces
    this.length = length
  }

  static of<Element>(elements: readonly Element[]): LongList<Element> {
    return LongList.empty.endWith(elements)
  }

  [Symbol.iterator](): Iterator<Element> {
    return this.slice()[Symbol.iterator]()
  }

  get last(): Element | undefined {
    return this.get(this.length - 1)
  }

  /** None where the list has no element. */
  get(index: number): Element | undefined {
    return this.pieces[Math.floor(index / pieceSize)]?.[index % pieceSize]
  }

  /** With these elements from `start` on, which is at its end unless given. */
  endWith<Other>(elements: readonly Other[], start = this.length): LongList<Element | Other> {
    const first = Math.floor(start / pieceSize)
    const pieces: (readonly (Element | Other)[])[] = this.pieces.slice(0, first)
    const end = [...this.slice(first * pieceSize, start), ...elements]
    for (let place = 0; place < end.length; place += pieceSize)
      pieces.push(end.slice(place, place + pieceSize))
    return new LongList(pieces, start + elements.length)
  }

  slice(start = 0, end = this.length): readonly Element[] {
    const first = Math.floor(start / pieceSize)
    const pieces = this.pieces.slice(first, Math.ceil(end / pieceSize))
    return pieces.flat().slice(start - first * pieceSize, end - first * pieceSize)
  }

  find(test: (element: Element) => boolean): Element | undefined {
    for (const piece of this.pieces) {
      const found = piece.find(test)
      if (found !== undefined) return found
    }
    return undefined
  }

  findLastIndex(test: (element: Element, index: number) => boolean): number {
    let index = this.length - 1
    while (index >= 0 && !test(this.get(index) as Element, index)) index--
    return index
  }

  findLast(test: (element: Element) => boolean): Element | undefined {
    return this.get(this.findLastIndex(test))
  }
}
