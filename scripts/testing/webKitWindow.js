// For GJS. The browser that comes with WebKit can't keep files while somebody else leads it.
imports.gi.versions.Gtk = '3.0'
// GJS loads the version set here at the first access, so both have to be set before the next line.
imports.gi.versions.WebKit2 = '4.1'
const { Gtk, WebKit2 } = imports.gi
const [folder, script, ...features] = ARGV

function createSettings() {
  const settings = new WebKit2.Settings({ enable_media_stream: true, enable_mock_capture_devices: true })
  const known = WebKit2.Settings.get_all_features()
  // The list is no array, hence the index. Names that this WebKit doesn't know are passed over.
  for (let index = 0; index < known.get_length(); index++) {
    const feature = known.get(index)
    if (features.includes(feature.get_identifier())) settings.set_feature_enabled(feature, true)
  }
  return settings
}

function createContent() {
  const { ALL_FRAMES } = WebKit2.UserContentInjectedFrames
  const { START } = WebKit2.UserScriptInjectionTime
  const content = new WebKit2.UserContentManager()
  // The script gets into iframes too, and runs before the page's own. The two nulls set no limit
  // on addresses.
  content.add_script(new WebKit2.UserScript(script, ALL_FRAMES, START, null, null))
  return content
}

Gtk.init(null)
const context = new WebKit2.WebContext({
  website_data_manager: new WebKit2.WebsiteDataManager({
    base_data_directory: folder,
    base_cache_directory: folder,
  }),
})

function openView() {
  const view = new WebKit2.WebView({
    web_context: context,
    is_controlled_by_automation: true,
    settings: createSettings(),
    user_content_manager: createContent(),
  })
  // Nobody is there to answer a prompt, such as that for the microphone. true tells WebKit that
  // the request is dealt with.
  view.connect('permission-request', (_, request) => {
    request.allow()
    return true
  })
  const window = new Gtk.Window({ default_width: 390, default_height: 844, decorated: false })
  window.add(view)
  window.show_all()
  return view
}

context.set_automation_allowed(true)
// The view that openView returns is the one that the session then leads.
context.connect('automation-started', (_, session) => {
  session.set_application_info(new WebKit2.ApplicationInfo())
  session.connect('create-web-view', openView)
})
// Blocks from here on. Signals arrive while this loop runs, so they have to be connected before.
Gtk.main()
