/*
 * Runs a workshop on the port and sample rate in `workerData`.
 */
import { workerData } from 'node:worker_threads'
import { runWorkshop } from '../effects/Workshop.ts'

runWorkshop(workerData.sampleRate, workerData.port)
