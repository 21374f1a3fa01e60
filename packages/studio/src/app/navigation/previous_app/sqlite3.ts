import startSqlite from '@sqlite.org/sqlite-wasm'

/** The first value that a query finds in the content of a database file. */
export async function selectValue(content: Uint8Array, query: string, parameter: string): Promise<unknown> {
  const { oo1, wasm, capi } = await startSqlite()
  const database = new oo1.DB()
  try {
    const { length } = content
    const copy = wasm.allocFromTypedArray(content)
    const options = capi.SQLITE_DESERIALIZE_FREEONCLOSE | capi.SQLITE_DESERIALIZE_READONLY
    database.checkRc(
      capi.sqlite3_deserialize(database.pointer as number, 'main', copy, length, length, options),
    )
    return database.selectValue(query, parameter)
  } finally {
    database.close()
  }
}
