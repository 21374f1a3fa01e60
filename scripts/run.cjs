// Runs scripts/<command>.ts on the project's own Node, after installing what is missing.
// Plain old JavaScript, so that any Node can read it, if only to say that it is too old.
'use strict'

var childProcess = require('child_process')
var fs = require('fs')
var path = require('path')

var root = path.join(__dirname, '..')

function requireNode() {
  var version = process.versions.node.split('.').map(Number)
  if (version[0] > 20 || (version[0] === 20 && version[1] >= 19)) return
  console.error('Quavella Studio needs Node 20.19 or later, and this is ' + process.versions.node + '.')
  process.exit(1)
}

function readPackages(file) {
  try {
    return JSON.parse(fs.readFileSync(path.join(root, file), 'utf8')).packages
  } catch (_) {
    return {}
  }
}

/** Whether every package of the lock file is there in its version; optional ones depend on the machine. */
function isInstalled() {
  var wanted = readPackages('package-lock.json')
  var present = readPackages('node_modules/.package-lock.json')
  return Object.keys(wanted).every((name) => {
    if (name === '' || wanted[name].optional) return true
    return present[name] !== undefined && present[name].version === wanted[name].version
  })
}

function install() {
  console.log('Installing what is missing …')
  // Run by npm, this is that very npm.
  var npm = process.env.npm_execpath ? '"' + process.execPath + '" "' + process.env.npm_execpath + '"' : 'npm'
  var result = childProcess.spawnSync(npm + ' ci --loglevel=error', {
    cwd: root,
    stdio: 'inherit',
    shell: true,
  })
  if (result.status === 0) return
  console.error('The packages could not be installed. What npm says of it stands above.')
  process.exit(1)
}

function runOnOwnNode(command, args) {
  var node = path.join(root, 'node_modules/node/bin', process.platform === 'win32' ? 'node.exe' : 'node')
  var child = childProcess.spawn(node, [path.join(__dirname, command + '.ts')].concat(args), {
    stdio: 'inherit',
  })
  child.on('error', () => {
    console.error('The project’s own Node is missing: run "npm rebuild node".')
    process.exit(1)
  })
  child.on('exit', (code) => process.exit(code === null ? 1 : code))
  // Ctrl-C reaches the child by itself; this process only has to outlive it.
  process.on('SIGINT', () => {})
  process.on('SIGTERM', () => child.kill('SIGTERM'))
  // An npm that is told to end does not pass that on.
  var parent = process.ppid
  setInterval(() => process.ppid === parent || child.kill('SIGTERM'), 500)
}

requireNode()
if (!isInstalled()) install()
runOnOwnNode(process.argv[2], process.argv.slice(3))
