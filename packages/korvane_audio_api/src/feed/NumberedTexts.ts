/** Gives each text a small number of its own, from 1 on. */
export class NumberedTexts {
  private readonly numbers = new Map<string, number>()
  private readonly texts: string[] = []

  numberOf(text: string): number {
    const known = this.numbers.get(text)
    if (known !== undefined) return known
    const number = this.texts.push(text)
    this.numbers.set(text, number)
    return number
  }

  textOf(number: number): string | undefined {
    return this.texts[number - 1]
  }
}
