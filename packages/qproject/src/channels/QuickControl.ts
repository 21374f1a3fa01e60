/*
 * Pairs a name with a parameter path, which is stored as its key text.
 */
import { ParamPath } from '@quavella/qparam/ParamPath'
import { text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

/** One parameter that a preset offers for quick adjustment. */
export class QuickControl extends valueData<{ name: string; selector: ParamPath }>() {
  /**
   * Old selectors such as `chorusfx.1.mix` parse as well; `migrateQuickControls` turns them into
   * paths by id afterwards.
   */
  static fromMap(json: JsonObject): QuickControl {
    return new QuickControl({
      name: text.read(json.name),
      selector: ParamPath.parse(text.read(json.selector)),
    })
  }

  toMap(): JsonObject {
    return { name: this.name, selector: this.selector.key }
  }
}
