/*
 * Builds effects from parts that a Workshop has prepared and checks that they fetch nothing more
 * from freshStock and sound the same as effects built without a supplier. The supplier is answered
 * at once, and structuredClone stands for the crossing between threads.
 */
import { expect, test, vi } from 'vitest'
import { freshStock } from '../dsp/Stock.ts'
import { EffectRun } from '../testing/EffectRun.ts'
import { sampleRate, sine } from '../testing/EngineRun.ts'
import { effectTypes } from './effectTypes.ts'
import { WorkshopSupplier } from './Supplier.ts'
import { Workshop } from './Workshop.ts'

const workshop = new Workshop(sampleRate)
const supplier = new WorkshopSupplier()
const madeThere = [vi.spyOn(freshStock, 'memory'), vi.spyOn(freshStock, 'table')]
supplier.connect((order) => {
  const parts = structuredClone(workshop.prepare(order))
  // Preparing calls freshStock.table itself, so the counts start again here, just before the
  // effect is built.
  for (const made of madeThere) made.mockClear()
  supplier.receive(parts)
})

test.each([...effectTypes.keys()])('%s finds all that takes long in its parts', (name) => {
  const type = { type: 1 }
  const prepared = new EffectRun(name, type, supplier)
  for (const made of madeThere) expect(made).not.toHaveBeenCalled()
  const sound = sine(300, 9600)
  expect(prepared.hear(sound)).toEqual(new EffectRun(name, type).hear(sound))
})
