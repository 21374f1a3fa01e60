import { randomInt } from 'node:crypto'

/** How to ask for a sum in a language, and its numbers from two to nine. */
type Wording = readonly [ask: (one: string, other: string) => string, numbers: string]

const english: Wording = [
  (a, b) => `How much is ${a} plus ${b}, in digits?`,
  'two three four five six seven eight nine',
]
/** In the other languages of the app. */
const translated = new Map<string, Wording>([
  [
    'de',
    [(a, b) => `Wie viel ist ${a} plus ${b}, in Ziffern?`, 'zwei drei vier fünf sechs sieben acht neun'],
  ],
  ['es', [(a, b) => `¿Cuánto es ${a} más ${b}, en cifras?`, 'dos tres cuatro cinco seis siete ocho nueve']],
  [
    'fr',
    [(a, b) => `Combien font ${a} plus ${b}, en chiffres ?`, 'deux trois quatre cinq six sept huit neuf'],
  ],
  [
    'id',
    [(a, b) => `Berapa ${a} ditambah ${b}, dalam angka?`, 'dua tiga empat lima enam tujuh delapan sembilan'],
  ],
  ['it', [(a, b) => `Quanto fa ${a} più ${b}, in cifre?`, 'due tre quattro cinque sei sette otto nove']],
  ['nl-NL', [(a, b) => `Hoeveel is ${a} plus ${b}, in cijfers?`, 'twee drie vier vijf zes zeven acht negen']],
  ['no', [(a, b) => `Hvor mye er ${a} pluss ${b}, med tall?`, 'to tre fire fem seks sju åtte ni']],
  [
    'pl',
    [(a, b) => `Ile to jest ${a} plus ${b}, cyframi?`, 'dwa trzy cztery pięć sześć siedem osiem dziewięć'],
  ],
  ['pt-BR', [(a, b) => `Quanto é ${a} mais ${b}, em números?`, 'dois três quatro cinco seis sete oito nove']],
  ['sv', [(a, b) => `Hur mycket är ${a} plus ${b}, i siffror?`, 'två tre fyra fem sex sju åtta nio']],
  ['tr', [(a, b) => `Rakamla yaz: ${a} artı ${b} kaç eder?`, 'iki üç dört beş altı yedi sekiz dokuz']],
])

/** A question in words, which a screen reader can speak. English stands in for languages that aren't here. */
export function askForSum(language: string): { question: string; answer: string } {
  const [ask, numbers] = translated.get(language) ?? english
  const words = numbers.split(' ')
  const [one, other] = [randomInt(words.length), randomInt(words.length)]
  // The first word is "two".
  return { question: ask(words[one] ?? '', words[other] ?? ''), answer: `${one + 2 + other + 2}` }
}
